import { expect, test, vi } from 'vitest'
import { accentScale, applyAccent, textOn } from './accent'
import { applyLook, themeAccent } from './themes'

test.each([
  ['#ff9400', '#ffb652 #ffa529 #ff9400 #d17900 #9e5c00'],
  ['#3b82f6', '#89b4fa #629bf8 #3b82f6 #0d65f6 #0550cb'],
  ['#9b9b9b', '#c4c4c4 #afafaf #9b9b9b #878282 #6f6666'],
  ['#ffffff', '#f5f5f5 #f5f5f5 #ffffff'],
  ['#000000', '#292929 #141414 #000000 #0a0a0a #0b0a0a'],
])('the accent scale of %s', (hex, scale) => {
  expect(Object.values(accentScale(hex)).join(' ')).toMatch(new RegExp(`^${scale}`))
})

test('without an accent the theme keeps its own', () => {
  const { style } = document.documentElement
  applyAccent('#3b82f6')
  expect(style.getPropertyValue('--color-ambrel-600')).toBe('#0d65f6')
  applyAccent(null)
  expect(style.getPropertyValue('--color-ambrel-600')).toBe('')
  expect([textOn('#000080'), textOn('#eab308')]).toEqual(['#ffffff', '#17120a'])
})

test('a theme sets its class, and only "system" follows the system', () => {
  let light = false
  let changed = () => {}
  vi.stubGlobal('matchMedia', () => ({
    get matches() {
      return light
    },
    addEventListener: (_: string, listener: () => void) => (changed = listener),
    removeEventListener: () => (changed = () => {}),
  }))
  const look = (theme: string, rest = {}) => applyLook({ theme, reduceMotion: false, highContrast: false, ...rest })
  const classes = () => document.documentElement.className

  look('ambrel-ocean', { highContrast: true })
  expect(classes()).toBe('theme-contrast theme-ocean')
  look('no such theme')
  expect(classes()).toBe('')
  const stop = look('system')
  expect(classes()).toBe('theme-dark')
  light = true
  changed()
  expect(classes()).toBe('theme-light')
  stop()
  light = false
  changed()
  expect(classes()).toBe('theme-light')
  expect([themeAccent('ambrel-ocean'), themeAccent('ambrel-grey')]).toEqual(['#06b6d4', null])
})
