import { describe, expect, it } from 'vitest'
import { compactNumber } from './chartNumber.ts'
import { columnWidths } from './columnWidths.ts'
import { parseDay } from './dayText.ts'
import { cleanNumber, groupThousands } from './numericText.ts'
import { spellShortcut } from './platform.ts'

describe('typed numbers', () => {
  it.each([
    ['1234567', {}, '1234567'],
    ['1,234,567', {}, '1234567'],
    ['12.75', {}, '12'],
    ['$ 1 234.50', { decimals: true }, '1234.50'],
    ['12.', { decimals: true }, '12.'],
    ['1.2.3', { decimals: true }, '1.23'],
    // Pasted from where the comma is the decimal sign: a thousand, not one.
    ['1.234,50', { decimals: true }, '1234.50'],
    ['1.234.567', {}, '1234567'],
    ['-5', {}, '5'],
    ['−5', { negative: true }, '-5'],
    ['abc', {}, ''],
  ])('%s is read as %s', (typed, kind, read) => {
    expect(cleanNumber(typed, kind)).toBe(read)
  })

  it.each([
    ['1234567', '1,234,567'],
    ['-1234.5678', '-1,234.5678'],
    ['999', '999'],
    ['', ''],
    ['n/a', 'n/a'],
  ])('%s is shown as %s', (held, shown) => {
    expect(groupThousands(held)).toBe(shown)
  })

  it('groups lakhs and crores where people count in them', () => {
    expect(groupThousands('-123456789.5', 'indian')).toBe('-12,34,56,789.5')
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
  })
})

it.each([
  // The first and the third share what the second leaves, two to one.
  [[{}, { width: 100 }, {}], 684, [380, 100, 204]],
  [[{}, { width: 100 }, {}], 200, [180, 100, 104]],
  [[{ width: 100 }, { width: 300 }], 800, [200, 600]],
])('columns %j in %i pixels are %j wide', (columns, room, widths) => {
  expect(columnWidths(columns, room)).toEqual(widths)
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
