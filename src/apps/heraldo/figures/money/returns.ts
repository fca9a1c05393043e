import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { settingsOf } from '../../settings/settings.ts'
import type { CampaignResult } from '../campaigns/campaignRules.ts'
import { useCampaignResults } from '../parts/figureQueries.ts'

export const attributionModels = [
  {
    value: 'last_touch',
    label: 'Last Touch',
    description: 'Credit to the last campaign before conversion',
  },
  {
    value: 'first_touch',
    label: 'First Touch',
    description: 'Credit to the first campaign that engaged the user',
  },
  { value: 'linear', label: 'Linear', description: 'Equal credit across all touchpoints' },
]

const returnsOf = (workspaceId: string | undefined, model: string) =>
  tableQuery({
    key: ['heraldo-returns', workspaceId ?? null, model],
    tables: ['heraldo_credits', 'heraldo_events'],
    enabled: Boolean(workspaceId),
    read: () =>
      callDatabase('heraldo_returns', { p_workspace_id: workspaceId ?? '', p_model: model }),
  })

export interface CampaignReturn extends CampaignResult {
  revenue: number
  purchases: number
  /** Those that it was the last to lead to. A sum of them counts each purchase once. */
  closed: number
  cost: number | null
  /** In percent; nothing without a cost. */
  roi: number | null
}

/** What came back for what was spent. Nothing can be said without a cost. */
export const roiOf = (revenue: number, cost: number | null): number | null =>
  cost ? Math.round(((revenue - cost) / cost) * 100) : null

/** What each campaign's mails cost when they were sent. */
const costsOf = (workspaceId: string | undefined) =>
  tableQuery<Row<'heraldo_costs'>[]>({
    key: ['heraldo-costs', workspaceId ?? null],
    tables: ['heraldo_costs', 'heraldo_counts'],
    enabled: Boolean(workspaceId),
    read: () =>
      readAll((from, to) =>
        supabase
          .from('heraldo_costs')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .order('campaign_id')
          .order('currency')
          .range(from, to),
      ),
  })

/** What campaigns earned, in the one currency that is looked at: others are never added to it. */
export function useReturns(model: string, chosenCurrency?: string) {
  const { workspaceId } = useMarketing()
  const query = useQuery(returnsOf(workspaceId, model))
  const costs = useQuery(costsOf(workspaceId))
  const results = useCampaignResults()
  const { data: settings } = useQuery(settingsOf(workspaceId))
  const rows = query.data ?? []
  const usual = settings?.currency ?? 'USD'
  const purchasesIn = Map.groupBy(rows, ({ currency }) => currency)
  const earnedIn = [...purchasesIn]
    .sort(([, a], [, b]) => sum(b.map(({ closed }) => closed)) - sum(a.map(({ closed }) => closed)))
    .map(([currency]) => currency)
  // What was spent before the workspace changed its currency stays to be seen, also where nothing was sold.
  const currencies = [...new Set([...earnedIn, ...(costs.data ?? []).map((each) => each.currency)])]
  const currency =
    chosenCurrency ??
    (purchasesIn.has(usual) || (!earnedIn.length && currencies.includes(usual))
      ? usual
      : (currencies[0] ?? usual))
  const own = rows.filter((row) => row.currency === currency)
  const campaigns = results.data?.map((campaign): CampaignReturn => {
    const earned = own.filter(({ campaign_id }) => campaign_id === campaign.id)
    const revenue = sum(earned.map((row) => row.revenue))
    const spent = costs.data?.find(
      (each) => each.campaign_id === campaign.id && each.currency === currency,
    )
    // Some mails went out before anybody said what one costs, or in another currency.
    const cost = spent && spent.mails >= campaign.sent ? spent.cost : null
    return {
      ...campaign,
      revenue,
      purchases: sum(earned.map((row) => row.purchases)),
      closed: sum(earned.map((row) => row.closed)),
      cost,
      roi: roiOf(revenue, cost),
    }
  })
  return {
    query: {
      data: query.data && costs.data && campaigns,
      error: query.error ?? costs.error ?? results.error,
      refetch: () => Promise.all([query.refetch(), costs.refetch(), results.refetch()]),
    },
    currency,
    currencies,
    months: [...Map.groupBy(own, ({ month }) => month)].map(([month, each]) => ({
      month,
      revenue: sum(each.map((row) => row.revenue)),
    })),
  }
}

/** Several campaigns together, as for a channel or a type. */
export function sumReturns(campaigns: readonly CampaignReturn[]) {
  const revenue = sum(campaigns.map((campaign) => campaign.revenue))
  const hasCost = campaigns.every(({ cost }) => cost !== null)
  const cost = hasCost ? sum(campaigns.map((campaign) => campaign.cost ?? 0)) : null
  return {
    revenue,
    cost,
    roi: roiOf(revenue, cost),
    sent: sum(campaigns.map(({ sent }) => sent)),
    purchases: sum(campaigns.map(({ closed }) => closed)),
  }
}
