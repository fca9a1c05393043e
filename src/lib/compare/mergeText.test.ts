import { expect, it } from 'vitest'
import { mergeText } from './mergeText.ts'

const before = 'Call Marit about the tiles.\nThe gutters wait until May.'

it.each([
  [
    'words in two places',
    'Call Ola about the tiles.\nThe gutters wait until May.',
    'Call Marit about the tiles.\nThe gutters wait until June.',
    'Call Ola about the tiles.\nThe gutters wait until June.',
  ],
  [
    'a sentence from each at the end',
    `${before} Ask Ben.`,
    `${before}\nPaid.`,
    `${before}\nPaid. Ask Ben.`,
  ],
  [
    'one who deletes a line and one who writes in another',
    'The gutters wait until May.',
    `${before} Or June.`,
    'The gutters wait until May. Or June.',
  ],
  [
    'the same words from both',
    before.replace('May', 'June'),
    before.replace('May', 'June'),
    before.replace('May', 'June'),
  ],
])('keeps %s', (_, own, theirs, both) => {
  expect(mergeText(before, own, theirs)).toBe(both)
})

it('leaves the choice to people where both changed the same words, or half a date each', () => {
  expect(mergeText('Due 5 May', 'Due 6 May', 'Due 5 June')).toBeUndefined()
  expect(mergeText('Roof', 'Roof north', 'Red roof')).toBeUndefined()
  expect(mergeText('', 'Roof north', 'Roof south')).toBeUndefined()
})
