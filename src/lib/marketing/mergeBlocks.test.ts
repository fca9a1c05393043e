/*
 * Merges two edited copies of the same blocks and compares order, texts and ids, then does the
 * same for automation steps with mergeSettings as the way to join them.
 */
import { expect, it } from 'vitest'
import type { EmailBlock } from './emailBlocks.ts'
import { mergeBlocks, mergeSettings } from './mergeBlocks.ts'

const read = (texts: string): EmailBlock[] =>
  texts.split(' ').map((each) => {
    // "a=mine" is block a with the text "mine"; a bare "a" has its id as its text.
    const [id = '', text = id] = each.split('=')
    return { id, type: 'text', content: { text } }
  })

it.each([
  // What both began with, what each made of it, and what becomes of it.
  ['a b', 'a=mine b', 'a b=theirs', 'mine theirs'],
  ['a b', 'a b', 'b', 'b'],
  ['a b', 'a', 'a b', 'a'],
  ['a b', 'b a', 'a b c', 'b c a'],
  ['a b', 'a b x', 'y a b', 'y a b x'],
  ['a b', 'a=mine b', 'a=theirs b', 'mine theirs b'],
  ['a b', 'a=same b', 'a=same b', 'same b'],
  ['a b', 'a', 'a b=theirs', 'a theirs'],
  ['a b', 'a b=mine', 'a', 'a mine'],
])('keeps what two people wrote: %s, %s and %s', (opened, own, theirs, merged) => {
  const { blocks, isDoubled } = mergeBlocks(read(opened), read(own), read(theirs))
  expect(blocks.map(({ content }) => content.text).join(' ')).toBe(merged)
  // Only where both changed the same block differently does it stand twice, and the second then
  // needs an id of its own.
  expect(isDoubled).toBe(merged === 'mine theirs b')
  expect(new Set(blocks.map(({ id }) => id)).size).toBe(blocks.length)
})

it('makes one step of two that both changed, since one that stands twice is taken twice', () => {
  const step = (label: string, config: object) => [{ id: 'a', label, config }]
  const opened = step('Wait', { delay_value: 2, delay_unit: 'days', old: 1 })
  const own = step('Wait', { delay_value: 5, delay_unit: 'days' })
  const theirs = step('Pause', { delay_value: 3, delay_unit: 'weeks', old: 1 })
  // The own 5 wins as both changed it; "weeks" and "Pause" come from the only side that changed
  // them, and "old" stays removed.
  expect(mergeBlocks(opened, own, theirs, mergeSettings)).toEqual({
    blocks: step('Pause', { delay_value: 5, delay_unit: 'weeks' }),
    isDoubled: false,
  })
})
