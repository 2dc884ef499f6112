// Writes src/native/commands.ts from the table of commands that the page and the native side share.
import { readFileSync, writeFileSync } from 'node:fs'

const table = readFileSync(new URL('../desktop/commands.table', import.meta.url), 'utf8')
const records = new Set()

function type(text) {
  if (text.endsWith('?')) return `${type(text.slice(0, -1))} | null`
  if (text.endsWith('[]')) return `${type(text.slice(0, -2))}[]`
  const plain = { bool: 'boolean', u32: 'number', u64: 'number', bytes: 'number[]', pair: '[string, string]' }
  if (/^[A-Z]/.test(text)) records.add(text)
  return plain[text] ?? text
}
const result = text => text.split('|').map(part => type(part.trim())).join(' | ')

const commands = []
const events = []
for (const line of table.split('\n')) {
  if (!line.trim() || line.startsWith('#')) continue
  const event = line.match(/^event (\S+): (\S+)$/)
  const command = line.match(/^(?:sync|thread|async|window) (\w+)\((.*)\): (.+)$/)
  if (event) events.push(`  '${event[1]}': ${type(event[2])}`)
  else if (command) {
    const args = command[2].split(', ').filter(Boolean).map(arg => {
      const [name, kind] = arg.split(': ')
      return `${name}${kind.endsWith('?') ? '?' : ''}: ${type(kind)}`
    })
    commands.push(`  ${command[1]}: (args: { ${args.join('; ')} }) => ${result(command[3])}`)
  } else throw new Error(`commands.table: cannot read "${line}"`)
}

writeFileSync(new URL('src/native/commands.ts', import.meta.url), `// Written from desktop/commands.table: change that.
import type {
${[...records].sort().map(name => `  ${name},\n`).join('')}} from './records'

export interface Commands {
${commands.join('\n')}
}

export interface Events {
${events.join('\n')}
}
`)
