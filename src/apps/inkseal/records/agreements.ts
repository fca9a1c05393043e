import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { changeMany } from '#core/data/changeMany.ts'
import { type Json, supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { isObject, readNumber, readObject } from '#lib/read.ts'

export type AgreementState = 'waiting' | 'overdue' | 'mine' | 'draft' | 'completed' | 'closed'

/** Which agreements are wanted. All of it happens in the database. */
export interface AgreementFilter {
  /** "ending" are those whose time runs out within a week. */
  state?: AgreementState | 'ending'
  folder?: string
  text?: string
  status?: string
  signer?: string
  tag?: string
  type?: string
}

/** An agreement as a list shows it. */
export interface ListedAgreement {
  id: string
  title: string
  status: string
  priority: string
  tags: string[]
  folder_id: string | null
  file_name: string | null
  has_file: boolean
  expires_at: string | null
  created_at: string
  updated_at: string
  signer_count: number
  done_count: number
  /** Whose turn it is to sign. */
  waits_for: string[]
}

const tables = ['inkseal_documents', 'inkseal_signers'] as const

const listAgreements = (
  workspaceId: string | null | undefined,
  filter: AgreementFilter,
  atMost?: number,
) =>
  tableQuery<ListedAgreement[]>({
    key: ['inkseal-documents', workspaceId ?? null, 'list', filter, atMost ?? null],
    tables: [...tables],
    enabled: Boolean(workspaceId),
    read: async (signal) => {
      const page = (from: number, to: number) =>
        supabase
          .rpc('inkseal_agreements', {
            p_workspace_id: workspaceId ?? '',
            p_filter: filter as Record<string, Json>,
            p_from: from,
            p_count: to - from + 1,
          })
          .abortSignal(signal)
      if (!atMost) return readAll<ListedAgreement>(page)
      const { data, error } = await page(0, atMost - 1)
      if (error) throw error
      return data
    },
  })

/** The first so many. What was found before stays in view until a new filter has its answer. */
export const useFirstAgreements = (
  workspaceId: string | null | undefined,
  filter: AgreementFilter,
  atMost: number,
) => useQuery({ ...listAgreements(workspaceId, filter, atMost), placeholderData: keepPreviousData })

const screenful = 200

/** All of them. The first ones are there at once, and with thousands the others follow. */
export function useAgreementList(
  workspaceId: string | null | undefined,
  filter: AgreementFilter,
): QueryState<ListedAgreement[]> {
  const first = useFirstAgreements(workspaceId, filter, screenful)
  const isLong = !first.isPlaceholderData && first.data?.length === screenful
  const all = useQuery({ ...listAgreements(workspaceId, filter), enabled: isLong })
  if (!isLong) return first
  // A list that breaks off would look complete.
  const data = all.data ?? (all.error ? undefined : first.data)
  return { data, error: all.error, refetch: all.refetch }
}

export interface AgreementTotals extends Record<AgreementState, number> {
  all: number
  /** Completed within the last 30 days. */
  lately: number
  /** By the folder's id, and by the tag's name. */
  folders: Record<string, number>
  tags: Record<string, number>
}

const counts = (value: unknown): Record<string, number> =>
  Object.fromEntries(Object.entries(readObject(value)).map(([key, n]) => [key, readNumber(n, 0)]))

/** How many agreements have each status, and as "overdue" how many wait past their end; nothing without any. */
export const useStatusCounts = (workspaceId: string | null | undefined) =>
  useQuery(
    tableQuery({
      key: ['inkseal-documents', workspaceId ?? null, 'status-counts'],
      tables: ['inkseal_documents'],
      enabled: Boolean(workspaceId),
      read: async () =>
        counts(await callDatabase('inkseal_status_counts', { p_workspace_id: workspaceId ?? '' })),
    }),
  )

/** Counted by the database, however many there are. */
export const useAgreementTotals = (workspaceId: string | null | undefined) =>
  useQuery(
    tableQuery<AgreementTotals>({
      key: ['inkseal-documents', workspaceId ?? null, 'totals'],
      tables: [...tables],
      enabled: Boolean(workspaceId),
      read: async () => {
        const found = await callDatabase('inkseal_agreement_totals', {
          p_workspace_id: workspaceId ?? '',
        })
        const { folders, tags, ...states } = isObject(found) ? found : {}
        return {
          ...counts(states),
          folders: counts(folders),
          tags: counts(tags),
        } as AgreementTotals
      },
    }),
  )

/** Those for whom agreements wait, whoever holds up the most first. */
export const useWaitingPeople = (workspaceId: string | null | undefined) =>
  useQuery(
    tableQuery({
      key: ['inkseal-documents', workspaceId ?? null, 'people'],
      tables: [...tables],
      enabled: Boolean(workspaceId),
      read: () => callDatabase('inkseal_waiting_people', { p_workspace_id: workspaceId ?? '' }),
    }),
  )

const changed = ['inkseal_documents', 'inkseal_signers', 'inkseal_audit_trail'] as const

/** Moves agreements into a folder, or out of every one with null. */
export const moveToFolder = (ids: string[], folder: string | null) =>
  write({
    run: () =>
      callDatabase('inkseal_file_agreements', { p_ids: ids, p_folder_id: folder as string }),
    changes: ['inkseal_documents'],
    failure: 'Failed to move',
  })

type Named = Pick<ListedAgreement, 'id' | 'title'>

const words = { noun: 'agreement', nameOf: ({ title }: Named) => title, changes: changed }

/** The selected ones of a list, into a folder or out of every one. */
export const moveAgreements = (agreements: readonly Named[], folder_id: string | null) =>
  changeMany({
    ...words,
    items: agreements,
    done: 'moved',
    ask: (ids) =>
      supabase.from('inkseal_documents').update({ folder_id }).in('id', ids).select('id'),
  })

/** Withdraws what is still open among them. */
export const voidAgreements = (agreements: readonly Named[]) =>
  changeMany({
    ...words,
    items: agreements,
    done: 'voided',
    ask: (ids) =>
      supabase
        .from('inkseal_documents')
        .update({ status: 'voided' })
        .in('id', ids)
        .not('status', 'in', '(completed,declined,voided)')
        .select('id'),
  })

export const deleteAgreements = (agreements: readonly Named[]) =>
  changeMany({
    ...words,
    items: agreements,
    done: 'deleted',
    ask: (ids) => supabase.from('inkseal_documents').delete().in('id', ids).select('id'),
  })
