// Writes an assembler file that puts the built page, compressed, and the bridge script into the executable:
//   node embed.mjs PAGE_FOLDER BRIDGE_SCRIPT FILE.S
import crypto from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import zlib from 'node:zlib'

const quality = 9 // 11 takes many times as long to save a few per cent
const [page, bridge, target] = process.argv.slice(2)
const packed = path.join(path.dirname(target), 'page')
fs.rmSync(packed, { recursive: true, force: true })
fs.mkdirSync(packed, { recursive: true })

let data = ''
let table = ''
const scripts = []
const files = fs.readdirSync(page, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile())
files
  .map((entry) => path.join(entry.parentPath ?? entry.path, entry.name))
  .sort()
  .forEach((file, i) => {
    const bytes = fs.readFileSync(file)
    const name = '/' + path.relative(page, file)
    const small = path.join(packed, String(i))
    fs.writeFileSync(small, zlib.brotliCompressSync(bytes, { params: { [zlib.constants.BROTLI_PARAM_QUALITY]: quality } }))
    data += `name${i}: .asciz ${JSON.stringify(name)}\nfile${i}: .incbin ${JSON.stringify(small)}\nend${i}:\n`
    table += `.quad name${i}, file${i}, end${i}, ${bytes.length}\n`
    if (name.endsWith('.js')) scripts.push(`'sha256-${crypto.createHash('sha256').update(bytes).digest('base64')}'`)
  })

fs.writeFileSync(
  target,
  `.section .rodata
${data}
.globl page_script_sources
page_script_sources: .asciz "${scripts.join(' ')}"
.globl bridge_script
bridge_script: .incbin ${JSON.stringify(bridge)}
.byte 0
.section .data.rel.ro, "aw"
.balign 8
.globl page_files
page_files:
${table}.quad 0, 0, 0, 0
.section .note.GNU-stack, "", @progbits
`,
)
