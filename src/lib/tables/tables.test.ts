/*
 * Checks the path from raw bytes to finished records with literal texts and with workbooks built
 * in memory, so no file on disk is needed. The first groups call the cell readers directly, under
 * both decimal marks or both day orders, and then check how a column's kind and a file's
 * conventions are settled from many values. The later groups go through `readTableFile`; one
 * chains header search, column matching, conventions and `readRecords` in the order an import
 * needs. Workbooks are written and then read back, so those expectations depend on both
 * directions.
 */
import { utils, write } from '@e965/xlsx'
import { describe, expect, it } from 'vitest'
import { columnKind } from './columnKind.ts'
import { habitsBy, settleConventions } from './conventions.ts'
import { readCellDay } from './dayText.ts'
import { findHeaderRow, matchColumns } from './fields.ts'
import { isNumberBegun, readNumber } from './numberText.ts'
import { readTableFile } from './readTableFile.ts'
import { readRecords } from './records.ts'
import { writeWorkbook } from './writeWorkbook.ts'

const bytes = (text: string) => new TextEncoder().encode(text)
/**
 * `as const` keeps keys and kinds literal, which `matchColumns` and `readRecords` need to infer
 * their result types. Only the name is required, so a row without it is a problem while an empty
 * amount or day is null.
 */
const fields = [
  { key: 'name', label: 'Name', required: true, headers: ['Holder'] },
  { key: 'amount', label: 'Amount', kind: 'number', headers: ['Invested'] },
  { key: 'since', label: 'Since', kind: 'day' },
] as const

describe('what a cell says', () => {
  // Undefined means refused, null means left empty. "1.234" passes under both marks, as 1.234 or
  // 1234, but "0.125" is refused with a decimal comma because no group may begin with a zero.
  it.each([
    // text, with a decimal point, with a decimal comma
    ['1.000,50', undefined, 1000.5],
    ['1,234.50', 1234.5, undefined],
    ['1.234', 1.234, 1234],
    ['1,5', undefined, 1.5],
    ['0.125', 0.125, undefined],
    ['12,34,567.50', 1_234_567.5, undefined],
    ['1 234 567', 1_234_567, 1_234_567],
    ["CHF 1'234.50", 1234.5, undefined],
    ['(US$500)', -500, -500],
    ['−12 €', -12, -12],
    ['15%', 15, 15],
    ['٢٥٠', 250, 250],
    ['–', null, null],
    ['', null, null],
    ['1.5M', undefined, undefined],
    ['1.2E+06', undefined, undefined],
    ['12 shares', undefined, undefined],
    ['1.2.3', undefined, undefined],
  ])('"%s" is a number only where that is certain', (text, point, comma) => {
    // `toEqual` tells null from undefined inside an array, so an empty cell can't pass for an
    // unreadable one.
    expect([readNumber(text, '.'), readNumber(text, ',')]).toEqual([point, comma])
  })

  it('takes the stored number, not the rounded one that is shown', () => {
    // Unfinished input has to pass, or the next key could never be typed. The last two become
    // "35." and "-12" once `plainMarks` has turned their digits and signs into plain ones.
    const begun = ['-', '12,', '1.234,5', '٣٥٫', '−１２']
    expect(begun.map(isNumberBegun)).toEqual(begun.map(() => true))
    // "1.2.3." fails because a mark between groups needs two or three digits behind it. The blank
    // in "1 2" is looked for in the raw text, before any marks are unified.
    expect(['12a', '1.2.3.', '1 2'].map(isNumberBegun)).toEqual([false, false, false])
    expect(readNumber({ text: '1.2M', number: 1_234_567.5 }, ',')).toBe(1_234_567.5)
    // 0.07 * 100 is 7.000000000000001 in floating point; rounding to 15 digits makes it 7 again.
    expect(readNumber({ text: '7%', number: 0.07 }, '.')).toBe(7)
  })

  // With dots the order is ignored, so "3.4.2024" is 3 April in both columns. "45355" counts days
  // from 1899-12-30, and the short year 69 becomes 2069 because only 70 and above fall into the
  // 1900s. "31122026" has no month-first reading, as there is no month 31.
  it.each([
    // text, month first, day first
    ['03/04/2024', '2024-03-04', '2024-04-03'],
    ['13/04/24 09:15', undefined, '2024-04-13'],
    ['3.4.2024', '2024-04-03', '2024-04-03'],
    ['31/02/2024', undefined, undefined],
    ['2024-03-04T23:30:00Z', '2024-03-04', '2024-03-04'],
    ['Mar 5th, 1970', '1970-03-05', '1970-03-05'],
    ['5-March-69', '2069-03-05', '2069-03-05'],
    ['4. März 2024', '2024-03-04', '2024-03-04'],
    ['29. Dez. 24', '2024-12-29', '2024-12-29'],
    ['2024年2月29日', '2024-02-29', '2024-02-29'],
    ['45355', '2024-03-04', '2024-03-04'],
    ['31122026', undefined, '2026-12-31'],
    ['soon', undefined, undefined],
  ])('"%s" is a day only where there is one', (text, monthFirst, dayFirst) => {
    expect([readCellDay(text, 'month-first'), readCellDay(text, 'day-first')]).toEqual([
      monthFirst,
      dayFirst,
    ])
  })
})

// One cell that doesn't fit, such as "none" or the leading zero of "01067", makes the whole column
// text. Empty cells don't count against a number or a day, but a column with nothing else is text.
it.each([
  ['text', ['80331', '01067', '']],
  ['text', ['+49 170 1234567', '4917012345']],
  ['text', ['12', 'none']],
  ['text', ['', '']],
  ['number', ['1.234,50', '0', '', '-3']],
  ['day', ['03.04.2026', '', '31.12.2026']],
  ['day', [{ text: '3/4', date: '2026-03-04' }]],
])('takes a column as %s by all of its cells: %j', (kind, cells) => {
  expect(columnKind(cells, { decimal: ',', dayOrder: 'day-first' })).toBe(kind)
})

describe('how a file writes numbers and dates', () => {
  // "1.234" and "2.500" fit either mark, so "7,5" alone decides the first case. In the second, two
  // values prove a point against one for the comma, and the proof is the first value on the
  // winning side.
  it.each([
    ['one clear value decides for all', ['1.234', '2.500', '7,5'], ',', '7,5'],
    ['the majority decides', ['1,234.5', '2.75', '7,5'], '.', '1,234.5'],
    ['dates, names and versions say nothing', ['12.03.2024', 'Lot 1,5', '1.2.3'], '.', undefined],
    ['nothing decides', ['1,234', '5'], '.', undefined],
  ])('numbers: %s', (_, values, decimal, proof) => {
    const settled = settleConventions([values])
    expect([settled.decimal, settled.evidence.decimal.proof]).toEqual([decimal, proof])
  })

  // In "04/13/2024" the 13 can't be a month, which outweighs the decimal comma beside it.
  // "03/04/2024" proves nothing, so there "1,5" tips the order to day first.
  it('dates follow a clear date, then the habits of whoever writes a decimal comma', () => {
    const order = (...values: string[]) => settleConventions([values]).dayOrder
    expect(order('03/04/2024', '04/13/2024', '1,5')).toBe('month-first')
    expect(order('03/04/2024', '1,5')).toBe('day-first')
    expect(order('03/04/2024')).toBe('month-first')
    expect(settleConventions([['1.500']], habitsBy(';'))).toMatchObject({
      decimal: ',',
      dayOrder: 'day-first',
      evidence: { decimal: { open: '1.500' } },
    })
    expect(settleConventions([['03/04/2024']]).evidence.dayOrder).toEqual({ open: '03/04/2024' })
  })
})

describe('files', () => {
  it('reads old and new workbooks alike, texts as texts and dates without a time zone', () => {
    const sheet = utils.aoa_to_sheet([
      ['Holder', 'Invested', 'Since'],
      ['Ann', { t: 'n', v: 1234.56, z: '#,##0' }, { t: 'n', v: 45_355, z: 'm/d/yy' }],
      ['1,5', '1,5'],
    ])
    const book = { SheetNames: ['Holders'], Sheets: { Holders: sheet } }
    // The file name stays the same for all four, since the reader goes by the first bytes. The
    // "xlml" book is XML text and reaches the library through `decodeText`, unlike the binary
    // ones.
    for (const bookType of ['xlsx', 'biff8', 'biff5', 'xlml'] as const) {
      const file = new Uint8Array(write(book, { type: 'array', bookType }))
      expect(readTableFile(file, 'holders.xls').sheets).toEqual([
        {
          name: 'Holders',
          rows: [
            ['Holder', 'Invested', 'Since'],
            ['Ann', { text: '1,235', number: 1234.56 }, { text: '3/4/24', date: '2024-03-04' }],
            ['1,5', '1,5'],
          ],
        },
      ])
    }
  })

  it('fills merged cells down, and says of a text that it is no workbook', () => {
    const sheet = utils.aoa_to_sheet([
      ['North', 1],
      [null, 2],
      ['South', 3],
    ])
    // Rows and columns count from 0 and the end is included, so this merges the first two cells of
    // the first column. The null leaves the second one empty until "North" is copied into it.
    sheet['!merges'] = [{ s: { r: 0, c: 0 }, e: { r: 1, c: 0 } }]
    const book = { SheetNames: ['A'], Sheets: { A: sheet } }
    const file = new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' }))
    const { rows } = readTableFile(file, 'a.xlsx').sheets[0]!
    expect(rows.map(([first]) => first)).toEqual(['North', 'North', 'South'])
    expect(() => readTableFile(bytes('Name,Amount'), 'a.xlsx')).toThrow('no Excel workbook')
  })

  it('takes a time without a day, and counted hours, for what they say', () => {
    // 0.5013889 of a day is 12:02, and 1.5 days are 36 counted hours. The same 0.25 is a time
    // under a date format but stays a number under "0.00".
    const cells = [
      ...[
        [0.501_388_9, 'h:mm'],
        [1.5, '[h]:mm'],
        [0.25, 'dd.mm.yyyy hh:mm'],
        [0.25, '0.00'],
      ],
    ].map(([v, z]) => ({ t: 'n', v, z }))
    const book = { SheetNames: ['Times'], Sheets: { Times: utils.aoa_to_sheet([cells]) } }
    const file = new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' }))
    const [row] = readTableFile(file, 'times.xlsx').sheets[0]!.rows
    expect(row).toEqual(['12:02', '36:00', '06:00', { text: '0.25', number: 0.25 }])
  })

  it('writes out dates of any form', () => {
    // The points need escaping before the library can format them. It can't format the German
    // letters of the last one at all, so its text falls back to the ISO day.
    const formats = ['dd.mm.yyyy', 'dd.mm.yyyy;@', '[$-407]d.m.yy', 'TT.MM.JJJJ']
    const sheet = utils.aoa_to_sheet([formats.map((z) => ({ t: 'n', v: 45_347, z }))])
    const book = { SheetNames: ['Days'], Sheets: { Days: sheet } }
    const file = new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' }))
    const [cells] = readTableFile(file, 'days.xlsx').sheets[0]!.rows
    const date = '2024-02-25'
    expect(cells).toEqual([
      { text: '25.02.2024', date },
      { text: '25.02.2024', date },
      { text: '25.2.24', date },
      { text: date, date },
    ])
  })

  it('reads text files of any origin, and refuses what is no table', () => {
    const rowsOf = (file: Uint8Array) => readTableFile(file, 'a.csv').sheets[0]?.rows
    // The line break after "sep=;" stays in the body and gives the blank first row, so row numbers
    // still agree with the file.
    expect(rowsOf(bytes('sep=;\r\nName;Amount\r\nÅsa;1,5\r\n'))).toEqual([
      [''],
      ['Name', 'Amount'],
      ['Åsa', '1,5'],
    ])
    // 0xC5 followed by 0x73 is invalid UTF-8, so strict decoding throws and windows-1252 reads it
    // as "Å". Below, the mark 0xFF 0xFE selects UTF-16, whose zero bytes are halves of characters
    // and don't trip the check for "\0".
    expect(rowsOf(Uint8Array.from([0xc5, 0x73, 0x61, 0x2c, 0x31]))).toEqual([['Åsa', '1']])
    expect(rowsOf(Uint8Array.from([0xff, 0xfe, 0xc5, 0, 0x2c, 0, 0x31, 0]))).toEqual([['Å', '1']])
    expect(() => rowsOf(Uint8Array.from([0x89, 0x50, 0, 0, 1]))).toThrow('no table')
  })

  it('lists what it leaves out by row and reason', () => {
    const file =
      'Cap table of 2027;;\n\nHolder;Invested (EUR);Since\nAnn;1.000,50;31.12.2026\n\n;5;\nBob;a lot;soon'
    const rows = readTableFile(bytes(file), 'a.csv').sheets[0]?.rows ?? []
    // The header is found at index 2, below the title and the blank line. "Invested (EUR)" equals
    // no known name and is matched only in the second pass, because it contains "invested".
    const headerRow = findHeaderRow(rows, fields)
    const match = matchColumns(rows[headerRow]?.map(String) ?? [], fields)
    const conventions = settleConventions(rows)
    // The blank row 5 is skipped without a problem but still counted, so the next one is row 6.
    // Bob's row has two faults; both are listed, and it gives no record.
    expect(readRecords(rows, { fields, match, conventions, headerRow })).toEqual({
      records: [{ row: 4, values: { name: 'Ann', amount: 1000.5, since: '2026-12-31' } }],
      problems: [
        { row: 6, field: 'Name', text: '', reason: 'Missing' },
        { row: 7, field: 'Amount', text: 'a lot', reason: 'Not a number' },
        { row: 7, field: 'Since', text: 'soon', reason: 'Not a date' },
      ],
    })
  })

  it('writes workbooks with real numbers and dates, and never a formula', async () => {
    const row = { name: '=1+1', shares: 12.5, since: '2024-03-04' }
    const blob = await writeWorkbook([
      { name: 'a b', rows: [], columns: [] },
      {
        name: 'A/B',
        above: ['Holders'],
        rows: [
          row,
          ...['1899-12-31', '1900-01-01', '1900-03-01'].map((since) => ({ ...row, since })),
        ],
        columns: [
          { header: 'Name', value: ({ name }: typeof row) => name },
          {
            header: 'Shares',
            value: ({ shares }: typeof row) => shares,
            format: '0.00',
            look: () => ({ bold: true, fill: '#FFF0B3' }),
          },
          { header: 'Since', value: ({ since }: typeof row) => since, kind: 'day' },
        ],
      },
    ])
    const file = readTableFile(new Uint8Array(await blob.arrayBuffer()), 'a.xlsx')
    const [, second] = file.sheets
    // The slash becomes a blank, and "A B" then differs from "a b" only in letter case, so it gets
    // a number.
    expect([second?.name, second?.rows[0]]).toEqual(['A B_2', ['Holders']])
    // Index 2 is the first data row, below the line above the table and the header. "12.50" comes
    // from the column's format, while the number behind it stays 12.5.
    expect(second?.rows[2]).toEqual([
      '=1+1',
      { text: '12.50', number: 12.5 },
      { text: '2024-03-04', date: '2024-03-04' },
    ])
    // Workbooks know no day before 1900, and a 29 February of that year which never was.
    expect(second?.rows.slice(3).map((cells) => cells[2])).toEqual([
      '1899-12-31',
      { text: '1900-01-01', date: '1900-01-01' },
      { text: '1900-03-01', date: '1900-03-01' },
    ])
  })
})
