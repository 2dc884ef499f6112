// Writes what both sides need to call each other from commands.table:
//   node write_calls.mjs TABLE page FILE      the page's types, one TypeScript file
//   node write_calls.mjs TABLE native FOLDER  one C++ header for each section
import fs from 'node:fs'
import path from 'node:path'

const [table, side, target] = process.argv.slice(2)

// ---- The table ----

function parse(text) {
  const records = new Map()
  const sections = new Map()
  let section
  text.split('\n').forEach((line, index) => {
    const match = (pattern) => line.match(pattern)?.slice(1)
    let found
    if (!line.trim() || line.startsWith('#')) return
    if ((found = match(/^\[(\w+)\]$/))) sections.set(found[0], (section = { commands: [], events: [] }))
    else if ((found = match(/^record (\w+): (\S+) in (\S+)$/))) records.set(found[0], { type: found[1], header: found[2] })
    else if ((found = match(/^(event|progress) (\S+): (.+)$/)) && section)
      section.events.push({ kind: found[0], name: found[1], payload: type(found[2]) })
    else if ((found = match(/^(sync|async|lookup|window) (\w+)\((.*)\): (.+)$/)) && section)
      section.commands.push({ mode: found[0], name: found[1], args: found[2].split(', ').filter(Boolean).map(argument), result: type(found[3]) })
    else throw new Error(`${table}:${index + 1}: not understood: ${line}`)
  })
  return { records, sections }
}

function argument(text) {
  const [key, name] = text.split(': ')
  return { key, ...type(name) }
}

function type(text) {
  const [, name, list, optional] = text.match(/^(\w+)(\[\])?(\?| \| null)?$/)
  return { name, list: !!list, optional: !!optional }
}

const plain = {
  string: ['string', 'std::string'],
  bool: ['boolean', 'bool'],
  u32: ['number', 'std::uint32_t'],
  u64: ['number', 'std::uint64_t'],
  bytes: ['Uint8Array', 'Bytes'],
  pair: ['[string, string]', 'StringPair'],
  null: ['null', 'void'],
}

// ---- The page ----

function pageFile({ sections }) {
  const records = new Set()
  const name = (t) => {
    if (!plain[t.name]) records.add(t.name)
    const item = plain[t.name]?.[0] ?? t.name
    return item + (t.list ? '[]' : '') + (t.optional ? ' | null' : '')
  }
  const all = [...sections.values()]
  const commands = all.flatMap((s) => s.commands).map((c) => {
    const args = c.args.map((a) => `${a.key}${a.optional ? '?' : ''}: ${name(a)}`)
    return `  ${c.name}: (${args.length ? `args: { ${args.join('; ')} }` : ''}) => ${name(c.result)}\n`
  })
  const events = all.flatMap((s) => s.events).map((e) => `  '${e.name}': ${name(e.payload)}\n`)
  return `// Written by the build from desktop/commands.table.
import type {
${[...records].sort().map((r) => `  ${r},\n`).join('')}} from './records'

/** What the native side does for the page: call(name, args) answers a promise of the result. */
export interface Commands {
${commands.join('')}}

/** What the native side tells the page, with the payload's type. */
export interface Events {
${events.join('')}}
`
}

// ---- The native side ----

const snake = (key) => key.replace(/[A-Z]/g, (c) => '_' + c.toLowerCase())
const camel = (name) => name.replace(/(^|_)(\w)/g, (_, __, c) => c.toUpperCase())

function header(name, { commands, events }, records) {
  const headers = new Set()
  const type = (t) => {
    const record = records.get(t.name)
    if (!plain[t.name] && !record) throw new Error(`${table}: no line "record ${t.name}"`)
    if (record) headers.add(record.header)
    const item = plain[t.name]?.[1] ?? record.type
    const list = t.list ? `std::vector<${item}>` : item
    return t.optional ? `std::optional<${list}>` : list
  }
  const calls = commands.map((c) => {
    const struct = camel(c.name)
    const members = c.args.map((a) => `    ${type(a)} ${snake(a.key)}{};\n`)
    const fields = c.args.map((a) => `            json::${a.optional ? 'optional' : 'required'}<&${struct}::${snake(a.key)}>("${a.key}"),\n`)
    const list = fields.length ? `        static constexpr json::Field fields[] = {\n${fields.join('')}        };\n        return {command, fields};\n` : '        return {command, {}};\n'
    return `struct ${struct} {
    static constexpr std::string_view command = "${c.name}";
    static constexpr Mode mode = Mode::${c.mode};
    using Result = ${type(c.result)};
${members.join('')}    static json::Fields json_fields() {
${list}    }
};
`
  })
  const constants = events.map((e) => `inline constexpr Event<${type(e.payload)}> ${e.name.replace(/\W+/g, '_')}{"${e.name}", ${e.kind === 'progress'}};\n`)
  return `// Written by the build from desktop/commands.table: section "${name}".
#pragma once

#include "desktop/call_types.h"
${[...headers].sort().map((h) => `#include "${h}"\n`).join('')}
namespace desktop::call {

${calls.join('\n')}
}  // namespace desktop::call

namespace desktop::event {

${constants.join('')}
}  // namespace desktop::event
`
}

// ---- Output ----

// Leaves an unchanged file alone, so that nothing is built again for it.
function write(file, text) {
  if (fs.existsSync(file) && fs.readFileSync(file, 'utf8') === text) return
  fs.mkdirSync(path.dirname(file), { recursive: true })
  fs.writeFileSync(file, text)
}

const parsed = parse(fs.readFileSync(table, 'utf8'))
if (side === 'page') write(target, pageFile(parsed))
else for (const [name, section] of parsed.sections) write(path.join(target, `${name}.h`), header(name, section, parsed.records))
