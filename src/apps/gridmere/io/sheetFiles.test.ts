import { expect, it } from 'vitest'
import type { Cells } from '#lib/databases/model.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { coerceProgressValue, coerceSelectValue } from './coerceImportValue.ts'
import { exportSheetToCsv } from './exportSheetToCsv.ts'
import { exportSheetToXlsx } from './exportSheetToXlsx.ts'
import { inferColumnType, scoreHeaderMatch } from './guessColumns.ts'
import { columnCells, describeColumn, matchImport, openImportReading } from './planImport.ts'

const kinds = [
  { id: 'k1', name: 'Paper, fine', color: 'blue' },
  { id: 'k2', name: 'Ink', color: '#EF4444' },
  { id: 'k3', name: 'Pens; 5" long', color: 'red' },
]
const columns = (
  [
    ['Item', 'text'],
    ['Since', 'date'],
    ['Met', 'date', { includeTime: true }],
    ['Price', 'number', { format: 'currency', currencySymbol: '€' }],
    ['Share', 'number', { format: 'percent' }],
    ['Weight', 'number'],
    ['Kind', 'select', { options: kinds }],
    ['Tags', 'multiselect', { options: kinds }],
    ['Done', 'checkbox'],
    ['Progress', 'progress'],
    ['Code', 'text'],
  ] as const
).map(
  ([name, type, options = {}], position) =>
    ({ id: `c${position}`, name, type, options, position }) as unknown as PropertyRecord,
)

const texts = [
  'Plain',
  'Two\nlines, "quoted"',
  '=1+1',
  "'=kept",
  '-',
  ' blanks ',
  '€uro; ü',
  '+49 30',
]
const rowOf = (n: number): unknown[] => [
  texts[n % texts.length],
  `20${String(n % 90).padStart(2, '0')}-0${(n % 9) + 1}-1${n % 10}`,
  new Date(2024, n % 12, (n % 28) + 1, (n % 23) + 1, n % 60).toISOString(),
  n * 1.005 - 7,
  n % 101,
  [0.1 + 0.2, 1e-7, -12_345_678.9, n][n % 4],
  kinds[n % 2]!.id,
  n % 3 ? ['k2', 'k1'].slice(n % 2) : ['k3', 'k1'],
  n % 2 === 0,
  (n % 1000) / 10,
  String(n).padStart(8, '0'),
]

async function readBack(file: Uint8Array, name: string): Promise<unknown[][]> {
  const { sheets, delimiter } = readTableFile(file, name)
  const { rows } = sheets[0]!
  const conventions = settleConventions(rows)
  expect(delimiter ?? ',').toBe(',')
  const targets = matchImport(
    columns.map((column) => column.name),
    columns,
  )
  const reading = openImportReading({
    rows,
    headerRow: 0,
    properties: columns,
    conventions,
    columns: columns.map(({ name: header }, n) => ({
      header,
      target: targets[n]!,
      type: 'text',
      options: {},
    })),
  })
  for (const [n, row] of rows.entries()) if (n > 0) reading.readRow(row, n + 1)
  expect(reading.problems).toEqual([])
  return reading.cells.map((cells: Cells) => columns.map(({ id }) => cells[id] ?? null))
}

it.each([
  ['csv', 50_000],
  ['xlsx', 500],
])('takes a table out as %s and in again, every cell the same', async (kind, count) => {
  const rows = Array.from({ length: count }, (_, n) => rowOf(n))
  const file =
    kind === 'csv'
      ? new TextEncoder().encode(exportSheetToCsv({ columns, rows }))
      : new Uint8Array(await (await exportSheetToXlsx({ columns, rows }, 'out.xlsx')).arrayBuffer())
  const read = await readBack(file, `out.${kind}`)
  expect(read).toHaveLength(count)
  const different = read.findIndex((cells, n) => JSON.stringify(cells) !== JSON.stringify(rows[n]))
  expect(read[different]).toEqual(rows[different])
})

const how = { decimal: '.', dayOrder: 'month-first' } as const

it('guesses the type of a new column only where no value loses by it', () => {
  const guesses: [string, string[], object][] = [
    [
      'Price',
      ['$1,200', '$900.50'],
      { type: 'number', options: { format: 'currency', currencySymbol: '$' } },
    ],
    ['Price', ['$1,200', '€900', '£35'], { type: 'text' }],
    ['Postcode', ['10115', '02134'], { type: 'text' }],
    ['Account', ['12345678901234567'], { type: 'text' }],
    ['Telefon', ['+34 612 345 678', '+34 698 765 432'], { type: 'text' }],
    ['Weight', ['12 kg', '9 kg'], { type: 'text' }],
    ['When', ['2024-03-04 13:30', '2024-03-05'], { type: 'date', options: { includeTime: true } }],
    ['Empty', ['', ' '], { type: 'text' }],
  ]
  for (const [header, cells, expected] of guesses) {
    expect(describeColumn(cells, header, how), header).toMatchObject(expected)
  }
  expect(inferColumnType(['yes', 'no', 'Yes'])).toBe('checkbox')
  expect(inferColumnType(['1', '0', '1'])).toBe('number')
  expect(inferColumnType(['2024-03-04', '2024-03-05'])).toBe('date')
  expect(columnCells([['a'], ['1'], [], ['2']], 0, 0)).toEqual(['1', '2'])
  const scores = [
    ['E-mail', 'email'],
    ['Name', 'Full Name'],
    ['abc', 'xyz'],
    ['#', 'Amount'],
  ] as const
  expect(scores.map(([a, b]) => scoreHeaderMatch(a, b))).toEqual([100, 80, 0, 80])
})

it('reads choices and progress by their rules, and lists what it can’t read', () => {
  const progress = ['0.5', '50%', '1', '1%', '0', '33.6', '150', '-5', 'half'].map(
    (text) => coerceProgressValue(text).value,
  )
  expect(progress).toEqual([50, 50, 100, 1, 0, 34, null, null, null])
  const names = ['Open', 'Closed']
  expect(coerceSelectValue('OPEN', names)).toEqual({ isValid: true, value: 'Open' })
  expect(coerceSelectValue('clo', names).warning).toContain('did you mean "Closed"?')

  const reading = openImportReading({
    rows: [],
    headerRow: 0,
    properties: columns,
    conventions: how,
    columns: [
      { header: 'Price', target: 'c3', type: 'number', options: {} },
      { header: 'Kind', target: 'c6', type: 'select', options: {} },
    ],
  })
  reading.readRow(['n/a', 'ink'], 2)
  reading.readRow(['4', 'Glue'], 3)
  expect(reading.problems).toMatchObject([{ row: 2, field: 'Price', text: 'n/a' }])
  const added = reading.targets[1]!.choices.all.at(-1)
  expect(added?.name).toBe('Glue')
  expect(reading.cells).toEqual([{ c6: 'k2' }, { c3: 4, c6: added?.id }])
})
