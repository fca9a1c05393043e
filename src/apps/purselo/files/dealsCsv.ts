/*
 * Turns deals into quoted CSV text, with header and cell writer of each column kept together in
 * one table. The stage is the one value that a deal can't give by itself, so its name is looked up
 * and passed to the writers.
 */
import { type CsvCell, writeQuotedCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import { writeTags } from '#lib/tagText.ts'
import type { FundDeal, FundStage } from '../records/records.ts'

type Write = (deal: FundDeal, stageName: string) => CsvCell

/**
 * Headers and cells are both read from this list in its order, so adding or moving a pair keeps
 * them aligned.
 */
const columns: [string, Write][] = [
  ['Title', ({ title }) => title],
  ['Company', ({ companyName }) => companyName],
  ['Sector', ({ sector }) => sector],
  ['Round Type', ({ roundType }) => roundType],
  ['Check Size ($)', ({ checkSize }) => checkSize],
  ['Valuation ($)', ({ valuation }) => valuation],
  ['Stage', (_, stageName) => stageName],
  ['Probability (%)', ({ probability }) => probability],
  ['IC Status', ({ icStatus }) => icStatus],
  ['Outcome', ({ outcome }) => outcome],
  ['Lead Investor', ({ leadInvestor }) => (leadInvestor ? 'Yes' : 'No')],
  ['Days in Stage', ({ daysInStage }) => daysInStage],
  ['AI Score', ({ aiScore }) => aiScore],
  ['Thesis Tags', ({ thesisTags }) => writeTags(thesisTags)],
  ['Created At', ({ createdAt }) => createdAt],
]

/** Deals as a spreadsheet takes them: plain amounts in dollars, a line for each in the order given. */
export function dealsCsv(deals: readonly FundDeal[], stages: readonly FundStage[]): string {
  const names = new Map(stages.map(({ id, name }) => [id, name]))
  // A deal whose stage is not in the list gets an empty stage cell, and its line stays.
  return writeQuotedCsv(
    columns.map(([name]) => name),
    deals.map((deal) => columns.map(([, write]) => write(deal, names.get(deal.stageId) ?? ''))),
  )
}

export const dealsCsvName = () => `purselo-deals-${utcToday()}.csv`
