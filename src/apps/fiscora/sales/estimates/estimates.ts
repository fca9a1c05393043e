import { queryClient } from '#core/data/queries.ts'
import { addDays, localToday } from '#lib/day.ts'
import { roundTo } from '#lib/number.ts'
import {
  type DocumentStat,
  documentOf,
  linesOfCopy,
  rateOfCopy,
  saveDocument,
} from '../../trade/documents.ts'

/** How long an estimate usually holds, in days. */
export const usualDays = 30

/** A draft like another estimate, from today on. */
export async function duplicateEstimate(companyId: string, id: string) {
  const source = await queryClient.fetchQuery({ ...documentOf('estimate', id), staleTime: 0 })
  if (!source) throw new Error('Estimate not found')
  const { contact_id, currency, notes, terms, salesperson_id } = source.document
  const today = localToday()
  return saveDocument(
    companyId,
    'estimate',
    {
      contact_id,
      currency,
      exchange_rate: await rateOfCopy(companyId, source.document),
      notes,
      terms,
      salesperson_id,
      issue_date: today,
      expiry_date: addDays(today, usualDays),
    },
    linesOfCopy(source.lines),
    { success: 'Estimate created' },
  )
}

/** How many estimates stand where, and what they offer, never adding one currency to another. */
export function summarizeEstimates(stats: readonly DocumentStat[]) {
  const add = (wanted?: string) => {
    const sums = new Map<string, number>()
    for (const { status, currency, total } of stats) {
      if (wanted && status !== wanted) continue
      const key = (currency || 'USD').toUpperCase()
      sums.set(key, roundTo((sums.get(key) ?? 0) + total, 2))
    }
    return sums
  }
  const count = (status: string) =>
    stats.reduce((all, stat) => all + (stat.status === status ? stat.count : 0), 0)
  return {
    byStatus: {
      draft: count('draft'),
      sent: count('sent'),
      accepted: count('accepted'),
      declined: count('declined'),
      expired: count('expired'),
      converted: count('converted'),
    },
    totalByCurrency: add(),
    sentByCurrency: add('sent'),
    acceptedByCurrency: add('accepted'),
  }
}
