import { describe, expect, it } from 'vitest'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { readPastedTable } from '../io/readPastedTable.ts'
import { destinationOf } from './cellMoves.ts'
import { fillBlock } from './fillBlock.ts'
import { findMatches, replaceAllIn, replaceAt } from './findMatches.ts'
import { planPaste } from './planPaste.ts'

const literal = { caseSensitive: false, wholeWord: false, useRegex: false }
const columns = [
  { id: 'name', name: 'Name', type: 'text', options: {} },
  { id: 'price', name: 'Price', type: 'number', options: { decimalPlaces: 0 } },
  { id: 'done', name: 'Done', type: 'checkbox', options: {} },
  { id: 'sum', name: 'Sum', type: 'formula', options: {} },
] as unknown as PropertyRecord[]
const rowsOf = (...data: object[]) =>
  data.map((cells, n) => ({ id: `r${n}`, data: cells }) as unknown as RowRecord)

it('finds every occurrence, and replaces one literally and all by a pattern', () => {
  const rows = rowsOf({ name: 'banana', done: true }, { price: 3.7 })
  const searched = { rows, properties: columns, linked: new Map() }
  const found = findMatches(searched, 'AN', literal)
  expect(found.map(({ startIndex }) => startIndex)).toEqual([1, 3])
  expect(replaceAt('banana', found[0]!, 'AN')).toBe('bANana')
  expect(replaceAt('banana', found[0]!, '$&$&')).toBe('b$&$&ana')
  expect(replaceAllIn('banana', 'a', literal, '$&$&')).toBe('baanaanaa')
  // Its format shows 4; replacing in that would lose the digits.
  expect(findMatches(searched, '3.7', literal)).toHaveLength(1)
  expect(findMatches(searched, 'true', literal)).toEqual([])
  expect(findMatches(searched, 'ban', { ...literal, wholeWord: true })).toEqual([])
})

describe('Ctrl and an arrow', () => {
  const filled = [true, true, false, false, true]
  const field = {
    rows: 6,
    columns: 1,
    page: 3,
    isFilled: ({ row }: { row: number }) => filled[row] ?? false,
  }
  it.each([
    [0, 'ArrowDown', 1],
    [1, 'ArrowDown', 4],
    [4, 'ArrowDown', 5],
    [4, 'ArrowUp', 1],
    [0, 'ArrowUp', 0],
  ])('goes from row %i by %s to row %i', (row, key, to) => {
    const event = { key, ctrlKey: true, metaKey: false }
    expect(destinationOf(event, { row, column: 0 }, field)?.row).toBe(to)
  })
})

describe('a paste', () => {
  const rows = rowsOf({ name: 'a', price: 1 }, { name: 'b', price: 2 })
  const at = (top: number, left: number, bottom = top, right = left) => ({
    top,
    left,
    bottom,
    right,
  })

  it('repeats in a selection that it fits into, and goes beyond the last row', () => {
    const one = planPaste('7', undefined, rows, columns, at(0, 1, 1, 1))
    expect([...one.cells]).toEqual([
      ['r0', { price: 7 }],
      ['r1', { price: 7 }],
    ])
    const beyond = planPaste('x\t1\ny\tmany', undefined, rows, columns, at(1, 0))
    expect(beyond).toMatchObject({ added: [{ name: 'y' }], unread: 1 })
  })

  it('makes columns for what reaches beyond the last one', () => {
    const plain = columns.slice(0, 2)
    const text = 'Ink\t1,5\t07\t"a\nb"\t\nGlue\t2\t2,5\t\t'
    const plan = planPaste(text, undefined, rows, plain, at(0, 0), columns)
    const [third, fourth, ...others] = plan.columns
    expect(others).toEqual([])
    expect([third!.name, fourth!.name]).toEqual(['Column 5', 'Column 6'])
    expect(plan.cells.get('r0')).toMatchObject({ name: 'Ink', [fourth!.id]: 'a\nb' })
    expect(plan.cells.get('r1')![third!.id]).toBeDefined()
  })

  it('reads a table with headings into a tab that nobody has written in', () => {
    const fresh = ['Name', 'Notes', 'Amount'].map((name) => ({ ...columns[0]!, id: name, name }))
    const read = (text: string, held = rowsOf({}, {})) => readPastedTable(text, fresh, held)
    const found = read('Job\tDue\tCost\nRoof\t13/04/2027\t1,250.50\nDoor\t05/04/2027\t80\n')
    expect(found!.targets.map(({ shape }) => [shape.name, shape.type])).toEqual([
      ['Job', 'text'],
      ['Due', 'date'],
      ['Cost', 'number'],
    ])
    const [job, due, cost] = found!.targets.map(({ shape }) => shape.id)
    expect(found!.cells).toEqual([
      { [job!]: 'Roof', [due!]: '2027-04-13', [cost!]: 1250.5 },
      { [job!]: 'Door', [due!]: '2027-04-05', [cost!]: 80 },
    ])
    // No headings, or somebody's own words.
    expect(read('Roof\t1250\nDoor\t80')).toBeUndefined()
    expect(read('Ann\tOslo\nBen\tBergen')).toBeUndefined()
    expect(read('Job\tCost\nRoof\t80', rowsOf({ Name: 'Mine' }))).toBeUndefined()
  })

  it('keeps the exact values of what was copied here', () => {
    const copied = { text: '4', columns: [columns[1]!], cells: [[3.7]] }
    expect(planPaste('4', copied, rows, columns, at(0, 1)).cells.get('r0')).toEqual({ price: 3.7 })
    expect(planPaste('5', copied, rows, columns, at(0, 1)).cells.get('r0')).toEqual({ price: 5 })
  })
})

it('leaves computed columns out of a fill', () => {
  const rows = rowsOf({ price: 1, sum: 2 }, {}, {})
  const source = { top: 0, bottom: 0, left: 1, right: 3 }
  const cells = fillBlock(source, { ...source, bottom: 2 }, rows, columns)
  expect(cells.get('r2')).toEqual({ price: 1, done: null })
})
