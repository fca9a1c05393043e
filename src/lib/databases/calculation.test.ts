import { expect, it, vi } from 'vitest'
import { isFormulaError } from '#lib/formula/values.ts'
import { workTime } from '../../../tests/ground/workTime.ts'
import { calculateShown, openCalculation } from './calculation.ts'
import type { DatabaseProperty, DatabaseRow, LinkedTables } from './model.ts'

const formula = (name: string, text: string): DatabaseProperty => ({
  id: name,
  name,
  type: 'formula',
  options: { formula: text },
})
const column = (name: string, type: string, options = {}) => ({ id: name, name, type, options })

type Row = DatabaseRow & { data: Record<string, unknown> }

/** A column's cells, errors by their message. */
const cells = (rows: readonly DatabaseRow[], id: string) =>
  (rows as Row[]).map(({ data }) => {
    const cell = data[id]
    return isFormulaError(cell) ? cell.message : cell
  })

it('works formulas out of each other, and names the circles', () => {
  const properties = [
    formula('Gross', '{Net} * 1.2'),
    column('Price', 'number'),
    formula('Net', '{Price} - 1'),
    formula('Share', '{Gross} / SUM(A1:A9)'),
    formula('Hen', '{Egg} + 1'),
    formula('Egg', 'E1'),
    formula('Own', 'G1'),
    formula('Chick', '{Hen}'),
    formula('Broken', '1 +'),
    formula('None', ''),
  ]
  const rows = [11, 31].map((Price, id) => ({ id: `${id}`, data: { Price } }))
  const results = openCalculation()({ properties, rows, vocabulary: 'sheet' })
  expect(cells(results, 'Gross')).toEqual([12, 36])
  expect(cells(results, 'Share')).toEqual([0.25, 0.75])
  expect(cells(results, 'Hen')[1]).toBe('Circular reference: Hen → Egg → Hen')
  expect(cells(results, 'Own')[1]).toBe('Circular reference: Own → Own')
  expect(cells(results, 'Chick')).toEqual(cells(results, 'Hen'))
  expect(cells(results, 'Broken')[0]).toBe('The formula ends too early')
  expect(cells(results, 'None')).toEqual([null, null])
})

it('reads linked tables in rollups and titles, and invents nothing while they load', () => {
  const properties = [
    column('Tasks', 'relation', { relatedDatabaseId: 'tasks' }),
    column('Hours', 'rollup', {
      relationPropertyId: 'Tasks',
      rollupPropertyId: 'h',
      aggregation: 'average',
    }),
    formula('Cost', '{Hours} * 10'),
    formula('Names', '{Tasks}'),
  ]
  const rows = [
    { id: '1', data: { Tasks: ['t2', 't1', 't2', 'gone'] } },
    { id: '2', data: {} },
  ]
  const linked: LinkedTables = new Map([
    [
      'tasks',
      {
        properties: [{ ...column('n', 'title'), is_title: true }],
        rows: [
          { id: 't1', data: { n: 'Draw', h: 3 } },
          { id: 't2', data: { n: 'Build', h: null } },
        ],
      },
    ],
  ])
  const calculate = openCalculation()
  const loading = calculate({ properties, rows, vocabulary: 'notes' })
  expect(cells(loading, 'Cost')).toEqual(['The linked table is not loaded', null])
  const results = calculate({ properties, rows, vocabulary: 'notes', linked })
  // A cleared cell is no zero.
  expect(cells(results, 'Hours')).toEqual([3, null])
  expect(cells(results, 'Cost')).toEqual([30, null])
  expect(cells(results, 'Names')).toEqual(['Build, Draw, Build, Untitled', null])
})

it('follows changes as if it had begun anew, and leaves other rows alone', () => {
  const properties = [
    column('A', 'number'),
    column('B', 'text'),
    formula('Twice', '{A} * 2'),
    formula('Low', 'IF({A} > 5, {B}, MIN(A2:A6))'),
    formula('Sum', 'SUM(C1:C4) + LEN({B})'),
    formula('Same', 'COUNTIF(B1:B99, {B})'),
    formula('Day', 'DAY(TODAY()) + {A}'),
  ]
  // A small generator, so that a failure can be repeated.
  let seed = 7
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % below
  }
  let rows: Row[] = Array.from({ length: 12 }, (_, i) => ({ id: `${i}`, data: { A: i } }))
  let now = new Date(2024, 0, 1)
  const calculate = openCalculation<Row>()
  calculate({ properties, rows, vocabulary: 'sheet', now })
  for (let step = 0; step < 200; step += 1) {
    const at = random(rows.length)
    const data = {
      ...rows[at]!.data,
      ...(random(2) ? { A: random(12) } : { B: 'xyz'.slice(random(3)) }),
    }
    rows = rows.with(at, { id: rows[at]!.id, data })
    if (random(20) === 0) now = new Date(now.getTime() + 86_400_000)
    if (random(30) === 0) rows = rows.toReversed()
    const input = { properties, rows, vocabulary: 'sheet' as const, now }
    expect(calculate(input)).toEqual(openCalculation<Row>()(input))
  }
  const before = calculate({ properties, rows, vocabulary: 'sheet', now })
  rows = rows.with(9, { id: rows[9]!.id, data: { ...rows[9]!.data, A: 100 } })
  const after = calculate({ properties, rows, vocabulary: 'sheet', now })
  expect(after.filter((row, index) => row !== before[index])).toEqual([after[9]])
})

it('gives up on a column that would hold the window for long, and works the others out', () => {
  const properties = [
    column('Price', 'number'),
    formula('Slow', 'IFERROR(ROUND({Price}, 0), 0)'),
    formula('Fast', '{Price} * 2'),
  ]
  const rows = Array.from({ length: 9 }, (_, Price) => ({ id: `${Price}`, data: { Price } }))
  let time = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => {
    time += 500
    return time
  })
  const results = openCalculation()({ properties, rows, vocabulary: 'sheet' })
  clock.mockRestore()
  expect(cells(results, 'Slow')[0]).toBe(0)
  expect(cells(results, 'Slow').at(-1)).toBe('The formula takes too long')
  expect(cells(results, 'Fast').at(-1)).toBe(16)
})

it('works out for a few shown rows what it does for all', async () => {
  const properties = [
    column('Price', 'number'),
    formula('Net', '{Price} - 1'),
    formula('Double', '{Net} * 2'),
    formula('Rank', '{Price} / SUM(B1:B9)'),
  ]
  const rows = [4, 9, 7].map((Price, id) => ({ id: `${id}`, data: { Price } }))
  const input = { properties, rows, vocabulary: 'sheet' as const }
  const all = openCalculation()(input)
  const choose = (from: readonly DatabaseRow[]) => [from[2]!, from[0]!]
  const shown = await calculateShown(input, { reads: new Set(['Double']), choose }, async () => {})
  expect(shown).toEqual(choose(all))
})

it('has no results in rows that nobody has begun, until something is typed there', () => {
  const properties = [
    column('Price', 'number'),
    formula('Net', '{Price} + 1'),
    formula('Sum', 'SUM(B:B)'),
  ]
  const rows = [
    { id: '1', data: { Price: 21 } },
    { id: '2', data: {} },
    { id: '3', data: {} },
  ]
  const calculate = openCalculation()
  const input = { properties, rows, vocabulary: 'sheet' as const }
  expect(cells(calculate(input), 'Net')).toEqual([22, null, null])
  const begun = [rows[0]!, { id: '2', data: { Price: 3 } }, rows[2]!]
  const next = calculate({ ...input, rows: begun })
  expect([cells(next, 'Net'), cells(next, 'Sum')]).toEqual([
    [22, 4, null],
    [26, 26, null],
  ])
})

it('adds up each group once, however many rows ask for it', () => {
  const properties = [
    column('Kind', 'text'),
    column('Amount', 'number'),
    formula('Same', 'SUMIFS(B1:B100000, A1:A100000, {Kind})'),
  ]
  const rows = Array.from({ length: 100_000 }, (_, n) => ({
    id: `${n}`,
    data: { Kind: `k${n % 10}`, Amount: 1 },
  }))
  const calculate = openCalculation()
  calculate({ properties, rows, vocabulary: 'sheet' })
  const changed = rows.with(0, { id: '0', data: { Kind: 'k0', Amount: 11 } })
  const start = workTime()
  const results = calculate({ properties, rows: changed, vocabulary: 'sheet' })
  const time = workTime() - start
  expect(cells(results.slice(0, 2), 'Same')).toEqual([10_010, 10_000])
  expect(time).toBeLessThan(1500)
})
