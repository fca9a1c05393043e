/*
 * Checks the key handling and the finding of a moved slide as plain functions, without rendering
 * anything. The helper feeds a list of keys through afterKey, each on the state the last one left,
 * and the tables compare the outcome.
 */
import { expect, it } from 'vitest'
import { afterKey, placeNow } from './useShow.ts'

/**
 * No elements means no build steps, so an arrow key goes straight to another slide.
 */
const slides = Array.from({ length: 15 }, (_, i) => ({ id: `${i}`, elements: [] }))
const start = {
  index: 0,
  step: 0,
  direction: 1,
  isPresenting: false,
  isHelpOpen: false,
  tool: undefined,
  spotSize: 300,
  strokes: {},
}

/** The state after some keys, or "exit". */
const after = (keys: readonly string[], from: object = {}) => {
  let state: Parameters<typeof afterKey>[0] | 'exit' = { ...start, ...from }
  for (const key of keys) {
    if (state === 'exit') return state
    state = afterKey(state, { key, shiftKey: false, ctrlKey: false, metaKey: false }, slides).next
  }
  return state
}

// Only the named fields are compared. With 15 slides, 12 leads to index 11 and 99 leads nowhere.
// From 300 the spotlight reaches its limit of 400 after five presses and stays there.
it.each([
  [['j', '1', '2', 'Enter'], { index: 11, jump: undefined }],
  [['j', '9', '9', 'Enter'], { index: 0, jump: undefined }],
  [['j', '1', 'Escape'], { index: 0, jump: undefined }],
  [['b', 'w'], { blanking: 'white' }],
  [['b', 'w', 'w'], { blanking: undefined }],
  [['?', 'ArrowRight'], { isHelpOpen: false, index: 0 }],
  [['s', 'd'], { tool: 'draw' }],
  [['S'], { tool: undefined }],
  [['s', ...Array(8).fill('ArrowUp')], { tool: 'spotlight', spotSize: 400 }],
  [['s', 'Escape'], { tool: undefined }],
])('%j', (keys, expected) => {
  expect(after(keys)).toMatchObject(expected)
})

it('ends with Escape, also while something is drawn', () => {
  expect(after(['Escape'])).toBe('exit')
  // Of the tools, Escape puts away only spotlight and zoom, so drawing does not delay the end.
  expect(after(['s', 'd', 'Escape'])).toBe('exit')
})

it('removes what was drawn on this slide alone', () => {
  expect(after(['e'], { strokes: { 0: [], 1: [] } })).toMatchObject({ strokes: { 1: [] } })
})

it.each([
  ['a new slide before it', 'xabcd', 3],
  ['slides before it gone', 'cd', 0],
  ['itself gone', 'abd', 2],
  ['itself and all after it gone', 'ab', 1],
  ['all gone', '', 0],
  ['itself moved', 'cabd', 0],
])('shows the same slide with %s', (_, now, expected) => {
  const named = (ids: string) => [...ids].map((id) => ({ id }))
  // Each letter is a slide id, and index 2 of abcd is c. In abd it is missing, so d is looked for
  // and found at 2.
  expect(placeNow(named('abcd'), named(now), 2)).toBe(expected)
})
