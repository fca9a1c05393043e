import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { writeMoney } from '#core/ui/notation.ts'

export interface Revenue {
  campaign_id: string | null
  currency: string
  amount: number
  purchases: number
}

/** What campaigns earned, as far as a shop reports its purchases: ever, or in the last days. */
export const revenueOf = (workspaceId: string | undefined, days?: number) =>
  tableQuery<Revenue[]>({
    key: ['heraldo-revenue', workspaceId ?? null, days ?? null],
    tables: ['heraldo_events'],
    enabled: Boolean(workspaceId),
    read: () =>
      callDatabase('heraldo_revenue', {
        p_workspace_id: workspaceId ?? '',
        p_from: days ? new Date(Date.now() - days * 86_400_000).toISOString() : undefined,
      }),
  })

/** Some campaigns' revenue, each currency by itself. Empty without any. */
export function earnedBy(revenue: readonly Revenue[] = [], campaignIds: readonly string[]) {
  const sums = new Map<string, number>()
  let purchases = 0
  for (const { campaign_id, currency, amount, purchases: count } of revenue) {
    if (!campaign_id || !campaignIds.includes(campaign_id)) continue
    sums.set(currency, (sums.get(currency) ?? 0) + amount)
    purchases += count
  }
  const text = [...sums].map(([currency, amount]) => writeMoney(amount, currency))
  return { text: text.join(' and '), purchases }
}
