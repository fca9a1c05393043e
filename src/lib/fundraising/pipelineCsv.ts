/*
 * Turns investors into the text of a CSV file and names that file by the current UTC day. One list
 * of columns pairs each title with the function that reads its cell, so header and rows can't
 * drift apart in order or number.
 */
import { type CsvCell, writeCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import { writeTags } from '#lib/tagText.ts'
import { type FundraiseInvestor, investorTypeLabel, stageLabel } from './records.ts'

/**
 * A warmth that has no entry here is exported as it is stored.
 */
const warmths: Record<string, string> = { hot: 'Hot', warm: 'Warm', cold: 'Cold' }

const columns: [string, (investor: FundraiseInvestor) => CsvCell][] = [
  ['Name', ({ name }) => name],
  ['Firm', ({ firm }) => firm],
  ['Title', ({ title }) => title],
  ['Email', ({ email }) => email],
  ['Type', ({ type }) => investorTypeLabel(type)],
  ['Stage', ({ stage }) => stageLabel(stage)],
  ['Warmth', ({ warmth }) => warmths[warmth] ?? warmth],
  ['Thesis Fit', ({ thesisFitScore }) => thesisFitScore],
  ['Check Min', ({ checkSizeMin }) => checkSizeMin],
  ['Check Max', ({ checkSizeMax }) => checkSizeMax],
  ['Committed', ({ committedAmount }) => committedAmount],
  ['Wired', ({ wiredAmount }) => wiredAmount],
  ['Sectors', ({ sectorFocus }) => writeTags(sectorFocus)],
  ['Intro Source', ({ introSource }) => introSource],
  ['Last Contact', ({ lastContactDate }) => lastContactDate],
  ['Next Follow-Up', ({ nextFollowUpDate }) => nextFollowUpDate],
  ['Tags', ({ tags }) => writeTags(tags)],
]

/** The investors as a spreadsheet takes them: plain numbers, days as they are stored. */
export function pipelineCsv(investors: readonly FundraiseInvestor[]): string {
  // Titles are joined without quotes, unlike the cells below, so a new title must contain no
  // comma, quote or line break.
  const header = columns.map(([name]) => name).join(',')
  const rows = investors.map((investor) => columns.map(([, read]) => read(investor)))
  // Without investors the result is the header alone, with no line break after it.
  return rows.length > 0 ? `${header}\n${writeCsv(rows, { quoteAll: true })}` : header
}

export const pipelineCsvName = () => `capitra-pipeline-${utcToday()}.csv`
