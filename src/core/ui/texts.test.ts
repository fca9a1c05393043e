import { describe, expect, it } from 'vitest'
import { compactNumber } from './chartNumber.ts'
import { columnsWithRoom, columnWidths } from './columnWidths.ts'
import { parseDay } from './dayText.ts'
import { spellShortcut } from './platform.ts'

describe('typed days', () => {
  it.each([
    ['2027-05-04', '2027-05-04'],
    ['4 May 2027', '2027-05-04'],
    ['May 4, 27', '2027-05-04'],
    ['4.5.2027', '2027-05-04'],
    ['12/31/2027', '2027-12-31'],
    ['4/5/98', '1998-05-04'],
    ['040527', '2027-05-04'],
    ['31122027', '2027-12-31'],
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
  // In too little room the name leaves half of it to whole columns, as far as it can still be read.
  [[{}, { width: 100 }, {}], 264, [164, 100, 104]],
  [[{}, { width: 100 }, {}], 150, [150, 100, 104]],
  // Where it is enough that the name gets shorter, nothing scrolls.
  [[{}, { width: 100 }], 270, [170, 100]],
  [[{ width: 100 }, { width: 300 }], 800, [200, 600]],
  // A heading is read whole where there is room for it, and never makes the table scroll.
  [[{}, { width: 60, header: 'Quantity' }], 484, [394, 90]],
  [[{}, { width: 60, header: 'Quantity' }], 240, [180, 60]],
  // A figure that needs more gets it from the name.
  [[{}, { width: 100, figure: 130 }], 400, [270, 130]],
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
