import { expect, it } from 'vitest'
import { mergeBlocks } from './mergeBlocks.ts'

const blocks = (texts: Record<string, string>) =>
  Object.entries(texts).map(([id, text]) => ({ id, type: 'text', content: { text } }))

it.each([
  [
    'each changed another one',
    { a: 'own', b: '' },
    { a: '', b: 'theirs' },
    { a: 'own', b: 'theirs' },
  ],
  ['both changed the same', { a: 'own', b: '' }, { a: 'theirs', b: '' }, { a: 'own', b: '' }],
  [
    'both added one',
    { a: '', b: '', own: '' },
    { a: '', new: '', b: '' },
    { a: '', new: '', b: '', own: '' },
  ],
  [
    'they put one first',
    { a: 'own', b: '' },
    { new: '', a: '', b: '' },
    { new: '', a: 'own', b: '' },
  ],
  ['they removed what is being written', { a: 'own', b: '' }, { b: '' }, { a: 'own', b: '' }],
  ['each removed one', { a: '' }, { b: '' }, {}],
])('keeps everybody’s words when %s', (_, own, theirs, expected) => {
  const merged = mergeBlocks(blocks({ a: '', b: '' }), blocks(own), blocks(theirs))
  expect(merged).toEqual(blocks(expected))
})
