// From exec to the page's first call, and the memory of all processes when idle: the launcher beside a window that
// shows next to nothing. Both start alternately.
import { once } from 'node:events'
import fs from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { binary, startDesktop } from '../testing/window/launcher.mjs'

const idle = 3000 // milliseconds after the call
const bare = fileURLToPath(new URL('../build/benchmarks/bare_window', import.meta.url))

function processes(id) {
  const children = (task) => fs.readFileSync(`/proc/${id}/task/${task}/children`, 'utf8').split(' ').filter(Boolean)
  return [id, ...fs.readdirSync(`/proc/${id}/task`).flatMap(children).flatMap(processes)]
}

// In MB, of a process and all below it. What they map of one file counts once, whoever else on the machine maps it.
function memory(id) {
  let own = 0
  const files = new Map()
  for (const process of processes(id)) {
    const mapped = new Map()
    for (const mapping of fs.readFileSync(`/proc/${process}/smaps`, 'utf8').split(/^(?=[0-9a-f]+-)/m)) {
      const [, , , device, inode] = mapping.split(' ', 5)
      const file = `${device} ${inode}`
      const [rss, anonymous] = ['Rss', 'Anonymous'].map((name) => Number(mapping.match(`\n${name}: +(\\d+)`)[1]))
      own += anonymous
      mapped.set(file, (mapped.get(file) ?? 0) + rss - anonymous)
    }
    for (const [file, size] of mapped) files.set(file, Math.max(files.get(file) ?? 0, size))
  }
  return [...files.values()].reduce((sum, size) => sum + size, own) / 1024
}

// Milliseconds until the call, or the memory some time after it.
async function measure(desktop, program, what) {
  const begin = performance.now()
  const args = program === bare ? [path.join(desktop.home, 'bare')] : []
  const child = desktop.spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
  for await (const text of child.stdout) if (String(text).includes('the page is ready')) break
  let result = performance.now() - begin
  if (what === 'idle-memory') {
    await sleep(idle)
    result = memory(child.pid)
  }
  process.kill(-child.pid, 'SIGKILL') // it would take its time to save
  await once(child, 'exit')
  return result
}

const ends = []
const desktop = await startDesktop({ after: (end) => ends.push(end), passed: true }, { env: { G_MESSAGES_DEBUG: 'all' } })
try {
  for (const program of [binary, bare]) await measure(desktop, program) // fills the file cache and the data folder
  for (const [what, unit, runs] of [['start', 'ms', 21], ['idle-memory', 'MB', 3]]) {
    const results = { [binary]: [], [bare]: [] }
    for (let run = 0; run < runs; run++)
      for (const program of [binary, bare]) results[program].push(await measure(desktop, program, what))
    const [own, other] = Object.values(results).map((all) => all.sort((a, b) => a - b)[(runs - 1) / 2])
    const times = (own / other).toFixed(2)
    console.log(`${what} ${own.toFixed(0)} ${unit} (bare window ${other.toFixed(0)} ${unit}, ${times} times; median of ${runs}, to stay under 1.3 times)`)
  }
} finally {
  for (const end of ends.reverse()) await end()
}
