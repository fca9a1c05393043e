import { describe, expect, it } from 'vitest'
import { compactNumber } from './chartNumber.ts'
import { columnsWithRoom, columnWidths } from './columnWidths.ts'
import { parseDay } from './dayText.ts'
import { readNumber, writeNumber } from './numericText.ts'
import { spellShortcut } from './platform.ts'

describe('typed numbers', () => {
  const money = { decimals: true }
  const mistake = undefined
  it.each([
    ['en-US', '1234567', {}, '1234567'],
    ['en-US', '1,234,567', {}, '1234567'],
    ['en-US', '$ 1 234.50', money, '1234.50'],
    ['en-US', '12.', money, '12'],
    ['en-US', '-5', {}, '5'],
    ['en-US', '−5', { negative: true }, '-5'],
    ['en-US', 'abc', {}, ''],
    ['en-US', 'Rs.500', money, '500'],
    ['en-IN', '12,34,567.5', money, '1234567.5'],
    ['de-DE', '250000,50', money, '250000.50'],
    ['de-DE', '0,25', money, '0.25'],
    ['de-DE', '5.000.000', money, '5000000'],
    ['de-DE', '1.234', money, '1234'],
    ['fr-FR', '1\u202f234,5', money, '1234.5'],
    ['de-CH', '1’234.50', money, '1234.50'],
    // Pasted from where the signs mean the opposite, but clear.
    ['en-US', '1.234,50', money, '1234.50'],
    ['en-US', '1.234.567', {}, '1234567'],
    ['de-DE', '1,234.50', money, '1234.50'],
    // A hundred times too much, or a thousand times too little, if it were guessed.
    ['de-DE', '1000.50', money, mistake],
    ['de-DE', '0.250', money, mistake],
    ['en-US', '250000,50', money, mistake],
    ['fr-FR', '1.234', money, mistake],
    ['en-US', '1.2.3', money, mistake],
    ['en-US', '5-10', {}, mistake],
    ['en-US', '$2.5M', money, mistake],
    ['en-US', '1e6', {}, mistake],
    ['en-US', '1,200 USD', money, '1200'],
    ['en-US', '12.75', {}, mistake],
    ['en-US', '12.00', {}, '12'],
  ])('where it is written as in %s, %s is read %j as %s', (locale, typed, kind, read) => {
    const { number, problem } = readNumber(typed, locale, kind)
    expect(problem ? mistake : number).toBe(read)
  })

  it.each([
    ['en-US', '1234567', '1,234,567'],
    ['en-US', '-1234.5678', '-1,234.5678'],
    ['en-US', '', ''],
    ['en-US', 'n/a', 'n/a'],
    ['en-IN', '-123456789.5', '-12,34,56,789.5'],
    ['de-DE', '1234567.50', '1.234.567,50'],
  ])('in %s, %s is shown as %s', (locale, held, shown) => {
    expect(writeNumber(held, locale)).toBe(shown)
  })
})

describe('typed days', () => {
  it.each([
    ['2027-05-04', '2027-05-04'],
    ['4 May 2027', '2027-05-04'],
    ['May 4, 27', '2027-05-04'],
    ['4.5.2027', '2027-05-04'],
    ['12/31/2027', '2027-12-31'],
    ['4/5/98', '1998-05-04'],
    ['30 Feb 2027', undefined],
    ['4 May', undefined],
    ['4 May 202', undefined],
  ])('%s is %s where the day comes first', (typed, day) => {
    expect(parseDay(typed, false)).toBe(day)
  })

  it('follows the habit where both readings are possible', () => {
    expect(parseDay('4/5/2027', true)).toBe('2027-04-05')
    expect(parseDay('4.5.2027', true)).toBe('2027-05-04')
  })
})

it.each([
  // The first and the third share what the second leaves, two to one.
  [[{}, { width: 100 }, {}], 684, [380, 100, 204]],
  [[{}, { width: 100 }, {}], 200, [180, 100, 104]],
  [[{ width: 100 }, { width: 300 }], 800, [200, 600]],
  // A heading is read whole where there is room for it, and never makes the table scroll.
  [[{}, { width: 60, header: 'Quantity' }], 484, [394, 90]],
  [[{}, { width: 60, header: 'Quantity' }], 240, [180, 60]],
])('columns %j in %i pixels are %j wide', (columns, room, widths) => {
  expect(columnWidths(columns, room)).toEqual(widths)
})

it.each([
  [700, 'name issued due total'],
  [500, 'name due total'],
  [400, 'name total'],
  // What isn't spare stays, and the table scrolls.
  [100, 'name total'],
])('in %i pixels there is room for %s', (room, kept) => {
  const columns = [
    { id: 'name', minWidth: 200 },
    { id: 'issued', width: 120, spare: 1 },
    { id: 'due', width: 120, spare: 2 },
    { id: 'total', width: 130 },
  ]
  expect(
    columnsWithRoom(columns, room)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(kept)
})

it.each([
  [1_250_000, '1.3M'],
  [12_345, '12.3k'],
  [-2500, '-2.5k'],
  [1150, '1.2k'],
  [999, '999'],
])('%d is labelled %s in a chart', (value, label) => {
  expect(compactNumber(value)).toBe(label)
})

it.each([
  ['⌘K', 'Ctrl+K'],
  ['⌘⇧G', 'Ctrl+Shift+G'],
  ['⌘+⇧+K', 'Ctrl+Shift+K'],
  ['⌘', 'Ctrl'],
  ['Esc', 'Esc'],
])('%s is spelled %s where keys have names', (glyphs, words) => {
  expect(spellShortcut(glyphs)).toBe(words)
})
