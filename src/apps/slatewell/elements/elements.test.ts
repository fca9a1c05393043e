/*
 * Pins down the plain functions behind board elements: reading colours and addresses, editing
 * tables, merging what two people did at once, and fitting text or lines into a box. Nothing is
 * rendered; even the helpers taken from component modules are called directly with values. The
 * table tests and the merge test start from one shared `grid`, so the functions under test have to
 * return new tables and leave their input as it was.
 */
import { expect, it } from 'vitest'
import { keptElements } from '../records/elements.ts'
import { cssColor, parseColor } from './colors.ts'
import { withText } from './contentRows.ts'
import { readEmbedAddress, toEmbedUrl } from './embed/toEmbedUrl.ts'
import { fittedLines } from './frameworks/FittedText.tsx'
import { pointsOf } from './LineElement.tsx'
import {
  addLine,
  mergeCells,
  moveEdge,
  removeLines,
  splitCell,
  tableFromRows,
} from './table/tableContent.ts'

const black = { r: 0, g: 0, b: 0, a: 1 }

// A short colour doubles its digits, so the last one, a, becomes aa or 170; 80 in hex is an alpha
// of 128 / 255, and 300 is held at 255. A CSS variable has no numbers to read, so the fallback
// comes back.
it.each([
  ['#f0a', { r: 255, g: 0, b: 170, a: 1 }],
  ['#11223380', { r: 17, g: 34, b: 51, a: 128 / 255 }],
  ['rgba(10, 300, 30, .5)', { r: 10, g: 255, b: 30, a: 0.5 }],
  ['hsl(var(--primary))', black],
  [null, black],
])('reads the colour %s', (text, color) => {
  expect(parseColor(text, black)).toEqual(color)
})

it.each([
  ['hsl(var(--primary))', 'var(--primary)'],
  ['#fef3c7', '#fef3c7'],
  ['url(https://spy.example/x.png)', 'none'],
  ['red;background:url(//spy.example)', 'none'],
  [17, 'none'],
])('lets %s on the page as %s', (stored, shown) => {
  expect(cssColor(stored, 'none')).toBe(shown)
})

it.each([
  ['https://youtu.be/abc123', 'https://www.youtube.com/embed/abc123'],
  ['https://www.youtube.com/watch?v=abc123&t=5', 'https://www.youtube.com/embed/abc123'],
  ['https://vimeo.com/12345', 'https://player.vimeo.com/video/12345'],
  [
    'https://docs.google.com/document/d/x/edit?tab=t.0',
    'https://docs.google.com/document/d/x/pub?embedded=true',
  ],
  ['https://example.com/a', 'https://example.com/a'],
])('shows %s within a board', (address, shown) => {
  expect(toEmbedUrl(address)).toBe(shown)
})

it('completes a typed address, and takes no programs for one', () => {
  expect(readEmbedAddress(' example.com/a ')).toEqual({ url: 'https://example.com/a' })
  expect(readEmbedAddress('')).toEqual({ mistake: 'Please enter a URL' })
  expect(readEmbedAddress('javascript:alert(1)')).toEqual({ mistake: 'Invalid URL' })
})

const grid = tableFromRows([
  ['a', 'b', 'c'],
  ['d', 'e', 'f'],
])
const textsOf = ({ cells }: typeof grid) => cells.map((row) => row.map(({ text }) => text))

it('merges and splits cells, and keeps what they say when rows come and go', () => {
  // The corners are given backwards on purpose: a selection dragged up and to the left must merge
  // the same four cells.
  const merged = mergeCells(grid, { fromRow: 1, toRow: 0, fromCol: 1, toCol: 0 })
  expect(merged.cells[0]![0]).toEqual({ text: 'a\nb\nd\ne', rowSpan: 2, colSpan: 2 })
  // The new row falls inside the merged cell, which grows from two rows to three and hides the two
  // new cells under it.
  const longer = addLine(merged, 'row', 1)
  expect(longer.cells[0]![0]).toMatchObject({ rowSpan: 3 })
  expect(longer.cells[1]).toEqual([
    { text: '', hidden: true },
    { text: '', hidden: true },
    { text: '' },
  ])
  // This removes the row that holds the merged cell itself. No hidden cell may be left without the
  // one that covered it, and the weights of the remaining rows must add up to 1 again.
  const without = removeLines(longer, 'row', 0, 0)
  expect(without.cells.flat().some(({ hidden, rowSpan }) => hidden || rowSpan)).toBe(false)
  expect(without.rowWeights.reduce((sum, weight) => sum + weight)).toBeCloseTo(1)
  expect(textsOf(splitCell(merged, 0, 0))).toEqual([
    ['a\nb\nd\ne', '', 'c'],
    ['', '', 'f'],
  ])
  expect(moveEdge([0.5, 0.5], 0, 0.9)[0]).toBe(0.96)
})

it('keeps both when two people write in cells or pull points of one element', () => {
  const merge = (field: string, before: unknown, own: unknown, theirs: unknown) =>
    (keptElements.merge!(field, before, own, theirs) as { cell: unknown }).cell
  const own = addText(0, 0, 'mine')
  const theirs = addText(1, 2, 'theirs')
  expect(merge('content.cells', grid.cells, own, theirs)).toMatchObject([
    [{ text: 'mine' }, { text: 'b' }, { text: 'c' }],
    [{ text: 'd' }, { text: 'e' }, { text: 'theirs' }],
  ])
  const line = [
    [0, 0],
    [5, 5],
    [9, 9],
  ]
  // Both filled the same empty place, so neither text may win: theirs comes first and the own one
  // follows.
  expect(merge('content.pros', ['', 'c'], ['a', 'c'], ['b', 'c'])).toEqual(['b', 'a', 'c'])
  expect(merge('content.points', line, line.with(0, [1, 1]), line.with(2, [8, 8]))).toEqual([
    [1, 1],
    [5, 5],
    [8, 8],
  ])
  // Lines of a list are their words: one came here, one went there.
  const items = ['fast', 'calm']
  expect(merge('content.strengths', items, [...items, 'hard'], ['calm'])).toEqual(['calm', 'hard'])
})

const addText = (row: number, col: number, text: string) =>
  grid.cells.map((cells, r) => cells.map((cell, c) => (r === row && c === col ? { text } : cell)))

// The new text is aimed at place 1. In the second case "b" has moved to place 2 and is replaced
// there; in the third the empty text seen before is gone, so the new one goes in behind "theirs".
it.each([
  ['where it was written', ['a', 'b'], undefined, ['a', 'new']],
  ['where its place went', ['theirs', 'a', 'b'], 'b', ['theirs', 'a', 'new']],
  ['beside what a colleague wrote there', ['a', 'theirs'], '', ['a', 'theirs', 'new']],
  ['once', ['a', 'theirs', 'new'], '', ['a', 'theirs', 'new']],
])('keeps a text of a list %s', (_, items, seen, expected) => {
  expect(withText(items, 1, 'new', seen)).toEqual(expected)
})

it('draws a line whose points nobody can read as a straight one', () => {
  const size = { width: 100, height: 20 }
  for (const points of [undefined, 5, [[1, null], ['b']], [[1, 2], 'x']]) {
    expect(pointsOf({ ...size, content: { points } })).toEqual([
      [0, 10],
      [100, 10],
    ])
  }
})

// Widths are not counts of characters: 15 Latin ones fit into 9, while the Japanese name is cut
// after five in 6.
it.each([
  ['Late deliveries in spring', 9, 3, ['Late deliveries', 'in spring']],
  ['New competitor from abroad', 8, 1, ['New competito…']],
  ['日本語のとても長い名前', 6, 2, ['日本語のと…']],
  ['', 10, 2, []],
])('fits “%s” into a drawing', (text, width, most, lines) => {
  expect(fittedLines(text, width, most)).toEqual(lines)
})
