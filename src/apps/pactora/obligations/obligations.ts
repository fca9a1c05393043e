/*
 * Reads and changes obligations in two ways: as the records of one contract, and as pages across a
 * workspace for one status. The paged query repeats in the database the rule by which grouping
 * tells overdue from upcoming, so the two should be changed together. The hook at the end joins
 * the pages, the counts and the live updates for the workspace's view.
 */
import { infiniteQueryOptions, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { type Day, localToday } from '#lib/day.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { usePactora } from '../parts/usePactora.ts'
import type { ObligationStatus } from './obligationStates.ts'

export type ContractObligation = Row<'pactora_obligations'>

export interface ListedObligation extends ContractObligation {
  /**
   * Present where the query joins it. The card shows its title, and the grid asks by it whether
   * the row may be changed.
   */
  contract?: Pick<Row<'pactora_contracts'>, 'title' | 'contract_type' | 'is_personal'> | null
}

/** Those of one contract. */
export const obligations = defineRecords({
  table: 'pactora_obligations',
  key: 'pactora-obligations-of',
  scope: 'contract_id',
  order: [['due_date', 'asc']],
  alsoChanges: ['history'],
  messages: {
    added: 'Obligation created',
    updated: 'Obligation updated',
    removed: 'Obligation deleted',
    notAdded: 'Failed to create obligation',
    refused: 'Failed to update',
    notRemoved: 'Failed to delete',
  },
})

export const updateObligationStatus = (id: string, status: ObligationStatus) =>
  obligations.update({ id, status })

const pageSize = 100

/**
 * The day is part of the key because the filters depend on it: after midnight a render asks anew
 * and doesn't reuse yesterday's split. Nothing is read until the workspace is known.
 */
const obligationPages = (workspaceId: string | undefined, status: ObligationStatus, today: Day) =>
  infiniteQueryOptions({
    queryKey: ['pactora-obligations', workspaceId ?? null, status, today],
    meta: { tables: ['pactora_obligations', 'pactora_contracts'] },
    enabled: Boolean(workspaceId),
    initialPageParam: 0,
    // A page that isn't full is the last. After two full pages the next starts at 200; if there
    // were exactly 200 rows, that third read comes back empty and ends it.
    getNextPageParam: (last: ListedObligation[], all) =>
      last.length < pageSize ? undefined : all.length * pageSize,
    queryFn: async ({ pageParam: from, signal }): Promise<ListedObligation[]> => {
      let query = supabase
        .from('pactora_obligations')
        .select('*, contract:pactora_contracts(title, contract_type, is_personal)')
        .eq('workspace_id', workspaceId ?? '')
      // Takes in what is stored as overdue as well as what is still upcoming with its day gone by.
      if (status === 'overdue')
        query = query.or(`status.eq.overdue,and(status.eq.upcoming,due_date.lt.${today})`)
      else query = query.eq('status', status)
      // The other half of that rule: only undated rows and those due today or later remain, so no
      // row stands under both statuses.
      if (status === 'upcoming') query = query.or(`due_date.is.null,due_date.gte.${today}`)
      // Of what is done, the latest is looked for.
      const isDone = status === 'completed' || status === 'waived'
      // The id settles the order among equal due dates; without it rows could repeat or go missing
      // between pages. Undated rows come last in either direction. The range includes both ends,
      // hence the minus one: 0 to 99, then 100 to 199.
      return (
        dataOf(
          await query
            .order('due_date', { ascending: !isDone, nullsFirst: false })
            .order('id')
            .range(from, from + pageSize - 1)
            .abortSignal(signal),
        ) ?? []
      )
    },
  })

const obligationFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['pactora-obligation-figures', workspaceId ?? null],
    tables: ['pactora_obligations'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const figures = readObject(
        await callDatabase('contract_obligation_figures', { p_workspace_id: workspaceId ?? '' }),
      )
      // The query's data is this lookup function and not the figures themselves. A figure that is
      // absent reads as 0.
      return (key: ObligationStatus | 'total' | 'ai_extracted') => readNumber(figures[key], 0)
    },
  })

/** A workspace's obligations of one status, and how many there are of each. */
export function useContractObligations(status: ObligationStatus) {
  const { workspaceId } = usePactora()
  const query = useInfiniteQuery(obligationPages(workspaceId, status, localToday()))
  useLiveRows(['pactora_obligations'], 'workspace_id', workspaceId)
  // Joins the pages into one list, which stays the same array until the query's data changes. It
  // is undefined before the first page, so loading can be told from empty.
  const data = useMemo(() => query.data?.pages.flat(), [query.data])
  return {
    query: { data, error: query.error, refetch: query.refetch },
    readOn: query.hasNextPage ? () => query.fetchNextPage() : undefined,
    count: useQuery(obligationFigures(workspaceId)).data,
  }
}
