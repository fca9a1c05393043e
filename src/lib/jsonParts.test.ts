import { expect, it } from 'vitest'
import { changedParts, partName, pathOf, readPart, withPart } from './jsonParts.ts'

const slide = {
  theme: { colour: 'red', 'home.title': 'Hi' },
  elements: [
    { id: 'a', x: 1, text: 'One' },
    { id: 'b', x: 2 },
    { id: 'c', x: 3 },
  ],
}
const [a, b, c] = slide.elements as [object, object, object]

it.each([
  ['a key', { theme: { colour: 'blue', 'home.title': 'Hi' } }, { 'theme.colour': 'blue' }],
  ['a key with a dot', { theme: { colour: 'red' } }, { 'theme.home~1title': null }],
  ['a field of an item', { elements: [{ ...a, x: 9 }, b, c] }, { 'elements.a.x': 9 }],
  ['an item that is new', { elements: [a, b, c, { id: 'd' }] }, { 'elements.d': { id: 'd' } }],
  [
    'one that is gone, with its place',
    { elements: [a, c] },
    { 'elements.b': null, 'elements.@order': ['a', 'c'] },
  ],
  ['another order', { elements: [c, a, b] }, { 'elements.@order': ['c', 'a', 'b'] }],
])('finds and writes %s', (_, change, parts) => {
  const after = { ...slide, ...change }
  const found = changedParts(slide, after, 3, [])
  expect(found).toEqual(parts)
  const write = (value: unknown, fields: Record<string, unknown>) =>
    Object.entries(fields).reduce((held, [name, part]) => withPart(held, pathOf(name), part), value)
  expect(write(slide, found)).toEqual(after)
  // What stood there before brings it back, an item at its place.
  const before = Object.keys(found).map((name) => [name, readPart(slide, pathOf(name))])
  expect(write(after, Object.fromEntries(before))).toEqual(slide)
})

it('keeps items that an order doesn’t know, and writes nothing in one that is gone', () => {
  const others = withPart(slide.elements, ['d'], { id: 'd' })
  const ids = readPart(withPart(others, ['@order'], ['c', 'a', 'b']), ['@order'])
  expect(ids).toEqual(['c', 'd', 'a', 'b'])
  expect(withPart(slide.elements, ['gone', 'x'], 5)).toEqual(slide.elements)
  expect(pathOf(partName('a.b', 'c~d', 5))).toEqual(['a.b', 'c~d', '5'])
})
