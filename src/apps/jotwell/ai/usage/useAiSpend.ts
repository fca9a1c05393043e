import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'

/** What a person has spent of the month's budget, in US dollars. */
export interface AiSpend {
  cap: number
  totalSpend: number
  /** Held back for calls that are still running. */
  reservedSpend: number
  /** Whether calls are refused once the cap is reached. */
  hardBlock: boolean
  softWarnPct: number
  /** Which rule gave the cap. */
  scope: string
}

/** Stands for the workspace where there is none. */
const sentinelWs = '00000000-0000-0000-0000-000000000000'

/** The database may give exact numbers as text. */
const numberOr = (value: unknown, otherwise: number) => Number(value ?? otherwise)

async function readSpend(userId: string, workspaceId: string | undefined): Promise<AiSpend> {
  const args = { _user_id: userId, ...(workspaceId && { _workspace_id: workspaceId }) }
  const [limits, spends] = await Promise.all([
    supabase.rpc('get_ai_effective_limit', args),
    supabase.rpc('get_current_month_spend', args),
  ])
  const limit = dataOf(limits)?.[0]
  const spend = dataOf(spends)?.[0]
  return {
    cap: numberOr(limit?.monthly_usd_cap, 20),
    totalSpend: numberOr(spend?.total_cost_usd, 0),
    reservedSpend: numberOr(spend?.reserved_cost_usd, 0),
    hardBlock: limit?.hard_block ?? true,
    softWarnPct: numberOr(limit?.soft_warn_pct, 80),
    scope: limit?.scope ?? 'default',
  }
}

const followed = new Map<string, { readers: number; end: () => void }>()

/** Reads the figures again whenever they change, over one channel however many screens show them. */
function followUsage(userId: string): () => void {
  const known = followed.get(userId)
  const follow = known ?? { readers: 0, end: listen(userId) }
  followed.set(userId, follow)
  follow.readers += 1
  return () => {
    follow.readers -= 1
    if (follow.readers > 0) return
    followed.delete(userId)
    follow.end()
  }
}

function listen(userId: string): () => void {
  const filter = `user_id=eq.${userId}`
  const channel = supabase
    .channel(`ai-usage-${userId}`)
    .on(
      'postgres_changes',
      { event: '*', schema: 'public', table: 'ai_usage_monthly', filter },
      () => queryClient.invalidateQueries({ queryKey: ['ai-spend', userId] }),
    )
    .subscribe()
  return () => void supabase.removeChannel(channel)
}

/** The signed-in person's figures, which follow what any of their windows spends. */
export function useAiSpend(workspaceId?: string) {
  const userId = useAuth().user?.id
  const query = tableQuery({
    key: ['ai-spend', userId ?? null, workspaceId ?? null],
    tables: ['ai_workspace_limits'],
    enabled: Boolean(userId),
    read: () => readSpend(userId!, workspaceId),
  })
  const { data, error, isFetching, refetch } = useQuery(query)
  const refresh = useCallback(() => void refetch(), [refetch])

  useEffect(() => (userId ? followUsage(userId) : undefined), [userId])
  return { data, error, loading: isFetching, refresh, sentinelWs }
}
