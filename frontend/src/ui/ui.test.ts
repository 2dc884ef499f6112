import { expect, test } from 'vitest'
import { hexToHsv, hsvToHex } from './colors'
import { readNumber } from './fields'
import { isCacheableImage } from './images'
import { placePopup } from './popup'

test.each([
  ['12.6', 13],
  [' ', null],
  ['abc', undefined],
  ['1e999', undefined],
  ['5', 10],
  ['99', 20],
])('the number field reads "%s" as %s', (text, value) => expect(readNumber(text, text === '12.6' ? 0 : 10, 20)).toBe(value))

test('a pop-up opens where it fits', () => {
  Object.assign(window, { innerHeight: 600 })
  const anchor = (top: number) => ({ left: 0, right: 100, top, bottom: top + 30 })
  expect(placePopup(anchor(100), 256)).toEqual({ top: 134, maxHeight: 458 })
  expect(placePopup(anchor(500), 256)).toEqual({ bottom: 104, maxHeight: 488 })
  expect(placePopup(anchor(280), 400)).toEqual({ bottom: 8, maxHeight: 584 })
})

test('colours come back from hue, saturation and value', () => {
  for (const hex of ['#ff9400', '#06b6d4', '#000000', '#ffffff', '#9b9b9b', '#8b5cf6']) expect(hsvToHex(hexToHsv(hex))).toBe(hex)
})

test('which pictures are worth a copy', () => {
  const cases = { 'https://a/b.png': true, 'HTTP://a': true, '/home/x.png': true, '/x.png': false, 'builtin:box': false, 'data:,': false }
  for (const [value, cached] of Object.entries(cases)) expect(isCacheableImage(value), value).toBe(cached)
})
