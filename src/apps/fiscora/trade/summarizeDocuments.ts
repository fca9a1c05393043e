import type { DocumentStat } from './documents.ts'

const open = ['sent', 'viewed', 'partial', 'awaiting_payment', 'overdue']

/** How many invoices stand where, and what is owed, never adding one currency to another. */
export function summarizeDocuments(stats: readonly DocumentStat[]) {
  const count = (...statuses: string[]) =>
    stats.reduce((sum, stat) => sum + (statuses.includes(stat.status) ? stat.count : 0), 0)
  const owed = (statuses: readonly string[]) => {
    const byCurrency = new Map<string, number>()
    for (const { status, currency, due } of stats) {
      if (due > 0 && statuses.includes(status)) {
        byCurrency.set(currency, (byCurrency.get(currency) ?? 0) + due)
      }
    }
    return byCurrency
  }
  return {
    draft: count('draft'),
    sent: count('sent', 'viewed'),
    overdue: count('overdue'),
    paid: count('paid'),
    unpaid: count(...open),
    outstandingByCurrency: owed(open),
    overdueByCurrency: owed(['overdue']),
  }
}
