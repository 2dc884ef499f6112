import { expect, test } from 'vitest'
import { colorsOf } from './sceneColors'

const pixels = (...colors: number[][]) => colors.flatMap(([r = 0, g = 0, b = 0, alpha = 255]) => [r, g, b, alpha])
const red = [220, 30, 30]
const blue = [40, 80, 220]
const grey = [90, 90, 90]

test('a landscape takes its colours from what a picture shows most', () => {
  const cases = [
    { picture: pixels(red, red, red, grey), hue: 'red', sky: 'red' },
    { picture: pixels(blue, blue, red), hue: 'blue', sky: 'red' },
    { picture: pixels(red, [...blue, 0], [...blue, 0]), hue: 'red', sky: 'red' },
  ]
  const name = (hue: number) => (hue > 15 && hue < 45 ? 'red' : hue > 245 && hue < 280 ? 'blue' : String(hue))
  for (const { picture, hue, sky } of cases) {
    const colors = colorsOf(picture)
    expect({ hue: name(colors.hue), sky: name(colors.sky) }).toEqual({ hue, sky })
  }
  expect(colorsOf(pixels(grey, grey)).chroma).toBeLessThan(0.03)
})
