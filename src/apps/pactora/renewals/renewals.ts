/*
 * Reads a workspace's contracts for the renewal view in pages, reads the figures over them, and
 * writes two changes to a contract. The hook runs both queries for the current workspace and
 * merges the loaded pages into one list. Filtering by urgency and summing happen in database
 * functions, while the urgency and day counts on each row are worked out here from today's date.
 * Both queries and both writes name the contracts table, which ties what is read to what is
 * changed.
 */
import { infiniteQueryOptions, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type Day, localToday } from '#lib/day.ts'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import { usePactora } from '../parts/usePactora.ts'
import type { Contract } from '../records/contracts.ts'
import { classifyRenewalUrgency, daysUntil, type RenewalUrgency } from './renewalUrgency.ts'

export interface RenewalEntry extends Contract {
  urgency: RenewalUrgency
  /**
   * Null when the contract has no expiration date, so that a missing date is not taken for zero
   * days.
   */
  daysUntilExpiry: number | null
  daysUntilNotice: number | null
}

/** Of one urgency, or all of which the end is still to come. */
export type RenewalChoice = RenewalUrgency | 'running'

/** As many as the database hands out at once. */
const pageSize = 200

const renewalPages = (workspaceId: string | undefined, urgency: RenewalChoice | undefined) =>
  infiniteQueryOptions({
    queryKey: ['pactora-renewals', workspaceId ?? null, urgency ?? null],
    meta: { tables: ['pactora_contracts'] },
    enabled: Boolean(workspaceId),
    initialPageParam: 0,
    // A page with fewer than 200 rows is the last. Otherwise the next offset is the number of
    // pages times 200, so two full pages lead to 400. With exactly 400 rows a third, empty page
    // ends the reading. Were pageSize larger than what the database hands out, reading would stop
    // after the first page.
    getNextPageParam: (last: Contract[], all) =>
      last.length < pageSize ? undefined : all.length * pageSize,
    // The rows of the former choice stay visible while those of a new key load.
    placeholderData: (before) => before,
    queryFn: ({ pageParam }) =>
      callDatabase('contract_renewals', {
        p_workspace_id: workspaceId ?? '',
        ...(urgency && { p_urgency: urgency }),
        p_from: pageParam,
      }),
  })

const renewalFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['pactora-renewal-figures', workspaceId ?? null],
    tables: ['pactora_contracts'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const figures = readObject(
        await callDatabase('contract_renewal_figures', { p_workspace_id: workspaceId ?? '' }),
      )
      // Counts are keyed by urgency. With 3 under one and 2 under another the total is 5, and an
      // urgency without a key counts as 0.
      const counts = readObject(figures.counts)
      return {
        currency: readText(figures.currency, 'USD'),
        count: (urgency: RenewalUrgency) => readNumber(counts[urgency], 0),
        total: Object.values(counts).reduce<number>((sum, n) => sum + readNumber(n, 0), 0),
        totalValue: readNumber(figures.total_value, 0),
        atRiskValue: readNumber(figures.at_risk_value, 0),
        withoutRate: readList(figures.without_rate).map(String),
      }
    },
  })

/** When a workspace's contracts end, the soonest first. */
export function useRenewalTracker(urgency?: RenewalChoice) {
  const { workspaceId } = usePactora()
  const query = useInfiniteQuery(renewalPages(workspaceId, urgency))
  const stats = useQuery(renewalFigures(workspaceId))
  useLiveRows(['pactora_contracts'], 'workspace_id', workspaceId)
  // The day is a string that stays equal until midnight, so the memo below holds between renders.
  // A clock time here would rebuild the rows each time.
  const today = localToday()
  const contracts = useMemo(() => {
    const now = Date.parse(today)
    const until = (day: string | null) => (day ? daysUntil(day, now) : null)
    // Stays undefined until the first page is there, which keeps loading apart from an empty list.
    return query.data?.pages.flat().map(
      (contract): RenewalEntry => ({
        ...contract,
        urgency: classifyRenewalUrgency(contract, now),
        daysUntilExpiry: until(contract.expiration_date),
        daysUntilNotice: until(contract.renewal_notice_date),
      }),
    )
  }, [query.data, today])
  // readOn is undefined when no further page is known, so its presence tells whether there is more
  // to read.
  return {
    query: { data: contracts, error: query.error, refetch: query.refetch },
    readOn: query.hasNextPage ? () => query.fetchNextPage() : undefined,
    stats: stats.data,
  }
}

const renewing = defineRecords({
  table: 'pactora_contracts',
  key: 'pactora-renewing',
  scope: 'workspace_id',
  order: [],
  messages: { updated: 'Auto-renew updated', refused: 'Failed to update' },
})

export const toggleAutoRenew = (id: string, autoRenew: boolean) =>
  renewing.update({ id, auto_renew: autoRenew })

/** The contract goes on until another day, and its notice date moves along. */
export const markRenewed = (id: string, end: Day) =>
  write({
    run: () => callDatabase('renew_contract', { p_contract_id: id, p_end: end }),
    changes: ['pactora_contracts', 'history'],
    success: 'Contract marked as renewed',
    failure: 'Failed to renew',
  })
