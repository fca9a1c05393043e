/*
 * Sends an investor out through pipelineCsv and back through the steps of an import: the text is
 * read into rows, the header is matched to investorFileFields, the rows become records and
 * investorOf makes investors of them. What comes out must equal what went in.
 */
import { expect, it } from 'vitest'
import { readCsv } from '#lib/csv.ts'
import { pipelineCsv } from '#lib/fundraising/pipelineCsv.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import { investorFileFields, investorOf } from './investorFile.ts'

it('takes an exported pipeline back as it was', () => {
  // The values are awkward on purpose: quotes and commas inside a cell, a tag that holds a comma,
  // a leading equals sign, a fraction, and a wired amount of 0 that must not turn into nothing.
  const investors = [
    {
      name: 'Ada "A" Lind',
      firm: 'North, Fund',
      title: 'Partner',
      email: 'ada@north.example',
      type: 'micro_vc',
      stage: 'committed',
      warmth: 'hot',
      thesisFitScore: 80,
      checkSizeMin: 250000,
      checkSizeMax: 1234567.5,
      committedAmount: 500000,
      wiredAmount: 0,
      sectorFocus: ['AI', 'a, b'],
      introSource: '=Ben',
      lastContactDate: '2026-11-03',
      nextFollowUpDate: '2027-01-12',
      tags: ['VIP'],
    },
  ]
  const rows = readCsv(pipelineCsv(investors as never))
  const match = matchColumns(rows[0]!, investorFileFields)
  const { records, problems } = readRecords(rows, {
    fields: investorFileFields,
    match,
    conventions: settleConventions(rows),
    headerRow: 0,
  })
  expect(problems).toEqual([])
  expect(records.map(investorOf)).toEqual(investors)
})
