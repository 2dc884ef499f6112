import { expect, test } from 'vitest'
import { instance } from '../../../dev/fixtures'
import { arrange, dropIndexFor } from './arrange'

const folder = (id: string) => ({ id, name: id, color: null, collapsed: false })
const make = (name: string, fields = {}) => instance({ id: name, name, ...fields })

const instances = [
  make('Official', { featured: true, folder_id: 'f' }),
  make('Alpha'),
  make('Beta', { tags: ['coop'], folder_id: 'f' }),
  make('Gamma', { tags: ['coop'], folder_id: 'deleted' }),
  make('Zeta', { pinned: true }),
  make('delta', { pinned: true }), // just now
]

test.each([
  ['everything', null, 'Official | delta Zeta Alpha Gamma | f: Beta | g:'],
  ['a tag; folders without a match stay', 'coop', '| Gamma | f: Beta | g:'],
])('shows %s', (_, tag, expected) => {
  const all = arrange(instances, [folder('f'), folder('g')], tag)
  const names = (list: { name: string }[]) => list.map(one => one.name).join(' ')
  const folders = all.folders.map(section => `${section.folder.name}: ${names(section.instances)}`.trim())
  expect([names(all.featured), names(all.unfiled), ...folders].join(' | ').trim()).toBe(expected)
})

test.each([
  ['zebra', false, 4],
  ['bee', false, 3],
  ['bee', true, 1],
  ['Aardvark', true, 0],
])('%s (pinned: %s) takes place %i among the others', (name, pinned, place) => {
  const others = [make('Ant', { pinned: true }), make('Cat', { pinned: true }), make('ape'), make('Cow')]
  expect(dropIndexFor(others, make(name, { pinned }))).toBe(place)
})
