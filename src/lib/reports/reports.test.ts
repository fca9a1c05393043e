import { read } from '@e965/xlsx'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { buildWorkbook } from './buildWorkbook.ts'
import { freezeHeaderPanes } from './freezeHeaderPanes.ts'
import { comparedPeriod, resolveReportPeriod } from './period.ts'
import { sheetFromRows } from './workbook.ts'

it('names the days of a period', () => {
  const on = (day: string, preset: Parameters<typeof resolveReportPeriod>[0]['preset']) =>
    resolveReportPeriod({ preset, from: '', to: '2025-01-31' }, new Date(`${day}T12:00`))
  expect(on('2025-03-15', 'last_12_months')).toEqual({ from: '2024-04-01', to: '2025-03-15' })
  expect(on('2025-11-20', 'this_quarter')).toEqual({ from: '2025-10-01', to: '2025-12-31' })
  expect(on('2024-02-10', 'this_month')).toEqual({ from: '2024-02-01', to: '2024-02-29' })
  expect(on('2024-02-10', 'custom')).toEqual({ to: '2025-01-31' })
  const march = { from: '2025-03-01', to: '2025-03-31' }
  expect(comparedPeriod(march, 'prior_period')).toEqual({ from: '2025-02-01', to: '2025-02-28' })
  expect(comparedPeriod({ from: '2025-01-10', to: '2025-02-05' }, 'prior_year')).toEqual({
    from: '2024-01-10',
    to: '2024-02-05',
  })
})

it('writes a workbook that spreadsheets read: names, figures, days, sums, properties', async () => {
  const sheet = sheetFromRows(
    'Expenses',
    [{ header: 'Day', kind: 'date' }, { header: 'Status' }, { header: 'Amount', kind: 'money' }],
    [
      ['2025-03-01', 7, 12.34567],
      ['soon', '=1+1', 0.1],
    ],
    { totalRow: true, autoFilter: true },
  )
  const long = 'A name that is exactly this long'.slice(0, 31)
  const { buffer, filename } = await buildWorkbook({
    filename: 'expenses-2025-03-31',
    title: 'Expenses & more',
    company: 'Northwind',
    currency: 'USD',
    sheets: [sheet, sheet, { ...sheet, name: long }, { ...sheet, name: long }],
  })
  const book = read(buffer, { cellDates: true, cellStyles: true })
  expect(filename).toBe('expenses-2025-03-31.xlsx')
  expect(book.SheetNames).toEqual(['Expenses', 'Expenses_2', long, `${long.slice(0, 28)}_2`])
  const cells = book.Sheets.Expenses!
  // Title, company, currency, an empty row, the header.
  expect([cells.A5?.v, cells.B6?.v, cells.B6?.t, cells.C6?.v, cells.A7?.v, cells.B7?.f]).toEqual([
    'Day',
    '7',
    's',
    12.3457,
    'soon',
    undefined,
  ])
  expect((cells.A6!.v as Date).toISOString().slice(0, 10)).toBe('2025-03-01')
  expect([cells.A8?.v, cells.C8?.v]).toEqual(['Total', 12.4457])
  expect(book.Props).toMatchObject({
    Title: 'Expenses & more',
    Author: 'Fiscora',
    Company: 'Northwind',
  })
  expect(book.Props?.CreatedDate).toEqual(new Date('2000-01-01T00:00:00Z'))
  const xml = strFromU8(unzipSync(buffer)['xl/worksheets/sheet1.xml']!)
  expect(xml).toContain(
    '<pane ySplit="5" topLeftCell="A6" activePane="bottomLeft" state="frozen"/>',
  )
  expect(xml).toContain('<autoFilter ref="A5:C7"/>')
})

it.each([
  [
    '<sheetViews><sheetView id="0"/></sheetViews>',
    '<sheetViews><sheetView id="0">PANE</sheetView></sheetViews>',
  ],
  [
    '<sheetViews><sheetView><x/></sheetView></sheetViews>',
    '<sheetViews><sheetView>PANE<x/></sheetView></sheetViews>',
  ],
  ['<sheetData/>', '<sheetData/>'],
])('freezes the rows of %s', (given, expected) => {
  const path = 'xl/worksheets/sheet2.xml'
  const file = zipSync({ [path]: strToU8(given) })
  expect(freezeHeaderPanes(file, [undefined])).toBe(file)
  const pane = '<pane ySplit="5" topLeftCell="A6" activePane="bottomLeft" state="frozen"/>'
  expect(strFromU8(unzipSync(freezeHeaderPanes(file, [9, 6]))[path]!)).toBe(
    expected.replace('PANE', pane),
  )
})
