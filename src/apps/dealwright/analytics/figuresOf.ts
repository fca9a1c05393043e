import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Activity, Deal, Stage } from '#lib/deals/deal.ts'
import { type Clock, inOneCurrency } from '#lib/deals/figures.ts'
import { useCrm } from '../records/crm.ts'

/** What every panel counts: deals in the currency of the sums. */
export interface Counted {
  deals: readonly Deal[]
  stages: readonly Stage[]
  activities: readonly Activity[]
  clock: Clock
}

/** The workspace's days, from a moment that stays while its figures are shown. */
export function useClock(): Clock {
  const { zone, deals } = useCrm()
  // biome-ignore lint/correctness/useExhaustiveDependencies: figures that change are counted as of now.
  return useMemo(() => ({ now: new Date(), zone }), [zone, deals])
}

/** Amounts in other currencies than that of the sums. */
export const useConverted = () => {
  const { amountOf } = useCrm()
  return (value: number, currency: string) => amountOf({ value, currency })
}

export const useCountedDeals = (deals: readonly Deal[]) => {
  const { amountOf } = useCrm()
  return useMemo(() => inOneCurrency(deals, amountOf), [deals, amountOf])
}

const none: ReadonlyMap<string, number> = new Map()

/** What each past month was to bring, as the daily figures of that time have it. */
export function useForecasts(): ReadonlyMap<string, number> {
  const { pipeline, isSample } = useCrm()
  const { data } = useQuery(
    tableQuery({
      key: ['dealwright-forecasts', pipeline?.id ?? ''],
      tables: ['dealwright_pipeline_snapshots', 'dealwright_settings'],
      enabled: Boolean(pipeline) && !isSample,
      staleTime: 60 * 60_000,
      read: async () => {
        const rows = await callDatabase('dealwright_forecasts', {
          p_pipeline_id: pipeline?.id ?? '',
        })
        return rows.flatMap(({ month, expected }) =>
          expected === null ? [] : [[month, Number(expected)] as const],
        )
      },
    }),
  )
  return useMemo(() => (data ? new Map(data) : none), [data])
}
