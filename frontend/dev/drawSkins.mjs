// Draws the skins that come with the launcher, and their list, into public/skins: node dev/drawSkins.mjs
import { mkdirSync, writeFileSync } from 'node:fs'
import { crc32, deflateSync } from 'node:zlib'

/** The front of the head. H: hair, s: skin, W: white of the eye, E: eye, n: nose, m: mouth, b: beard */
const faces = {
  short: ['HHHHHHHH', 'HHHHHHHH', 'HssssssH', 'ssssssss', 'sWEssEWs', 'sssnnsss', 'ssmmmmss', 'ssssssss'],
  beard: ['HHHHHHHH', 'HHHHHHHH', 'HHsssHHH', 'ssssssss', 'sWEssEWs', 'sssnnsss', 'bbmmmmbb', 'bbbbbbbb'],
  long: ['HHHHHHHH', 'HHHHHHHH', 'HHHHsssH', 'HHsssssH', 'HWEssEWH', 'HssnnssH', 'HssmmssH', 'HssssssH'],
  curly: ['HHHHHHHH', 'HHHHHHHH', 'HHsHHsHH', 'HssssssH', 'HWEssEWH', 'sssnnsss', 'sssmmsss', 'ssssssss'],
}
/** How far down the hair reaches at the sides, from the back to the face, and at the back. */
const hair = {
  short: { side: [5, 5, 4, 4, 4, 3, 3, 3], back: 6 },
  beard: { side: [5, 5, 5, 4, 4, 3, 3, 3], back: 6 },
  long: { side: [8, 8, 8, 8, 8, 7, 6, 8], back: 8 },
  curly: { side: [7, 7, 7, 6, 6, 5, 5, 4], back: 7 },
}

const characters = [
  { name: 'Steve', style: 'beard', skin: '#b98265', hair: '#4a3020', eye: '#3f6fc4', shirt: '#2f9c95', trim: '#257f7a', legs: '#3c4a8f', shoes: '#5b5e66', sleeve: 5 },
  { name: 'Alex', style: 'long', skin: '#efc6a0', hair: '#d5793a', eye: '#3f8f56', shirt: '#6f9e54', trim: '#4f7a3b', legs: '#6b4d36', shoes: '#8b8d92', sleeve: 9, belt: '#3f2d20' },
  { name: 'Ari', style: 'short', skin: '#e3b48c', hair: '#e8c667', eye: '#4b7bd0', shirt: '#e9e4da', trim: '#c94f4f', legs: '#35506e', shoes: '#c94f4f', sleeve: 6, stripes: true },
  { name: 'Kai', style: 'curly', skin: '#d39a6c', hair: '#2c2430', eye: '#6a4a2f', shirt: '#f0a23b', trim: '#d5642f', legs: '#4c4f5c', shoes: '#ece8df', sleeve: 4 },
  { name: 'Efe', style: 'short', skin: '#7a4a31', hair: '#1f1a1c', eye: '#3a2517', shirt: '#7a5cc0', trim: '#e3c04e', legs: '#2f3140', shoes: '#e3c04e', sleeve: 10, open: '#efe9dd' },
  { name: 'Makena', style: 'curly', skin: '#5d3724', hair: '#2b1a16', eye: '#2c1a10', shirt: '#d9497c', trim: '#ffd0a8', legs: '#3d6a78', shoes: '#32262b', sleeve: 5, belt: '#ffd0a8' },
  { name: 'Noor', style: 'long', skin: '#c98d62', hair: '#35211b', eye: '#5b3a22', shirt: '#3b74b8', trim: '#9cc9e8', legs: '#e0d8c5', shoes: '#7b563b', sleeve: 11, open: '#9cc9e8' },
  { name: 'Sunny', style: 'short', skin: '#f2cda8', hair: '#b6452c', eye: '#4d8b7c', shirt: '#f3cf4a', trim: '#ffffff', legs: '#4f7fb3', shoes: '#ffffff', sleeve: 4, stripes: true },
  { name: 'Zuri', style: 'curly', skin: '#8a563a', hair: '#3a2320', eye: '#2f4f2d', shirt: '#3f8a63', trim: '#e98b3a', legs: '#5a3b52', shoes: '#e98b3a', sleeve: 8, belt: '#e98b3a' },
]
const slim = new Set(['Alex', 'Ari', 'Kai', 'Efe', 'Makena', 'Sunny', 'Zuri'])

const rgb = color => [1, 3, 5].map(at => parseInt(color.slice(at, at + 2), 16))

function draw(one) {
  const pixels = Buffer.alloc(64 * 64 * 4)
  const dot = (x, y, color, light = 1) => {
    const grain = 1 + ((((x * 73) ^ (y * 151) ^ (x * y * 7)) % 9) - 4) * 0.012
    pixels.set([...rgb(color).map(part => Math.min(255, Math.round(part * light * grain))), 255], (y * 64 + x) * 4)
  }
  const fill = (x, y, width, height, color) => {
    for (let row = 0; row < height; row++)
      for (let column = 0; column < width; column++) {
        const [chosen, light] = [color(column, row)].flat()
        dot(x + column, y + row, chosen, light)
      }
  }

  // Head: top, bottom, right, front, left, back.
  const { side, back } = hair[one.style]
  const lock = (x, y) => [one.hair, (x * 3 + y) % 4 === 0 ? 1.16 : 1]
  const faceColors = { H: lock, s: () => one.skin, W: () => '#ffffff', E: () => one.eye, n: () => [one.skin, 0.86], m: () => [one.skin, 0.68], b: () => [one.hair, 1.1] }
  fill(8, 0, 8, 8, lock)
  fill(16, 0, 8, 8, () => [one.skin, 0.85])
  fill(0, 8, 8, 8, (x, y) => (y < side[x] ? lock(x, y) : one.skin))
  fill(8, 8, 8, 8, (x, y) => faceColors[faces[one.style][y][x]](x, y))
  fill(16, 8, 8, 8, (x, y) => (y < side[7 - x] ? lock(x, y) : one.skin))
  fill(24, 8, 8, 8, (x, y) => (y < back ? lock(x, y) : one.skin))

  // Body, with all that is around it in one strip: right, front, left, back.
  const cloth = (x, y) => {
    if (one.belt && y === 10) return one.belt
    if (one.stripes && y % 4 === 2) return one.trim
    return [one.shirt, y > 8 ? 0.93 : 1]
  }
  fill(20, 16, 8, 4, () => one.shirt)
  fill(28, 16, 8, 4, () => one.legs)
  fill(16, 20, 24, 12, cloth)
  fill(20, 20, 8, 12, (x, y) => {
    if (y < 2 && x > 1 + y && x < 6 - y) return one.skin
    if (one.open && (x === 3 || x === 4)) return one.open
    if (one.open && (x === 2 || x === 5)) return one.trim
    if (!one.open && !one.stripes && y < 3 && x > y && x < 7 - y) return one.trim
    return cloth(x, y)
  })

  const arm = (x, y) => {
    fill(x + 4, y, 4, 4, () => one.shirt)
    fill(x + 7, y, 5, 4, () => [one.skin, 0.9])
    fill(x, y + 4, 16, 12, (column, row) => (row < one.sleeve ? (row === one.sleeve - 1 ? one.trim : cloth(column, row)) : one.skin))
  }
  const leg = (x, y) => {
    fill(x + 4, y, 4, 4, () => one.legs)
    fill(x + 8, y, 4, 4, () => [one.shoes, 0.8])
    fill(x, y + 4, 16, 12, (column, row) => (row > 9 ? one.shoes : [one.legs, column % 4 === 0 ? 0.9 : 1]))
  }
  arm(40, 16)
  arm(32, 48)
  leg(0, 16)
  leg(16, 48)
  return pixels
}

function png(pixels) {
  const chunk = (type, content) => {
    const body = Buffer.concat([Buffer.from(type), content])
    const [size, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
    size.writeUInt32BE(content.length)
    sum.writeUInt32BE(crc32(body))
    return Buffer.concat([size, body, sum])
  }
  const rows = Array.from({ length: 64 }, (_, y) => Buffer.concat([Buffer.from([0]), pixels.subarray(y * 256, (y + 1) * 256)]))
  const head = Buffer.from([0, 0, 0, 64, 0, 0, 0, 64, 8, 6, 0, 0, 0])
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10])
  return Buffer.concat([signature, chunk('IHDR', head), chunk('IDAT', deflateSync(Buffer.concat(rows), { level: 9 })), chunk('IEND', Buffer.alloc(0))])
}

const folder = new URL('../public/skins/', import.meta.url)
mkdirSync(folder, { recursive: true })
const skins = characters.map(one => {
  const file = `${one.name.toLowerCase()}.png`
  writeFileSync(new URL(file, folder), png(draw(one)))
  return { name: one.name, texture: `/skins/${file}`, model: slim.has(one.name) ? 'slim' : 'classic' }
})
writeFileSync(new URL('blueprints.json', folder), JSON.stringify({ sections: [{ header: 'Default skins', skins }] }, null, 2) + '\n')
