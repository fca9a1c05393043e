import { type CsvCell, writeCsv } from '#lib/csv.ts'
import type { IssuanceWindow } from '#lib/grants/issuance.ts'

export function issuanceCsv(
  companyName: string,
  window: IssuanceWindow,
  formatDate: (day: string) => string,
): string {
  const { region, contributors } = window
  const threshold = (amount: number | undefined): CsvCell => amount ?? 'not configured'
  return writeCsv([
    ['Issuance activity report', companyName],
    ['Profile', region.label],
    ['Reference', region.reference],
    ['Window start', formatDate(window.windowStart)],
    ['Window end', formatDate(window.windowEnd)],
    ['Total value (12mo)', window.totalValue],
    ['Review point', threshold(region.reviewPoint)],
    ['Planning marker', threshold(region.planningMarker)],
    ['Status', window.status.toUpperCase()],
    [],
    ['Recipient', 'Grant date', 'Type', 'Shares', 'Per-share value', 'Total value', 'In window'],
    ...contributors.map(({ grant, perShareValue, totalValue, inWindow }) => [
      grant.recipient_name || '—',
      grant.grant_date || '—',
      grant.grant_type || '—',
      grant.shares_granted || 0,
      perShareValue,
      totalValue,
      inWindow ? 'yes' : 'no',
    ]),
  ])
}
