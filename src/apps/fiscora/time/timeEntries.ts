import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type NewRow, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { Day } from '#lib/day.ts'
import { requireValid } from '#lib/fieldIssues.ts'
import { summarizeTime, validateTimeEntry } from '#lib/projects/timeEntries.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useProjects } from '../projects/projects.ts'

export type StoredEntry = Row<'ledgra_time_entries'>
export type TimeEntry = StoredEntry & { project_name: string }

const none: StoredEntry[] = []
export const timeTables = ['ledgra_time_entries'] as const

interface TimeFilter {
  from?: Day
  to?: Day
  userId?: string
  projectId?: string
  approvalId?: string
}

export const timeEntriesOf = (companyId: string | null, filter: TimeFilter = {}) =>
  tableQuery<StoredEntry[]>({
    key: ['fiscora-time-entries', companyId, filter],
    // An invoice that is deleted or void gives its hours back.
    tables: [...timeTables, 'ledgra_invoices'],
    enabled: companyId !== null,
    read: (signal) =>
      readAll((first, last) => {
        const { from, to, userId, projectId, approvalId } = filter
        let query = supabase.from('ledgra_time_entries').select().eq('company_id', companyId!)
        if (from) query = query.gte('date', from)
        if (to) query = query.lte('date', to)
        if (userId) query = query.eq('user_id', userId)
        if (projectId) query = query.eq('project_id', projectId)
        if (approvalId) query = query.eq('approval_id', approvalId)
        return query
          .order('date', { ascending: false })
          .order('id')
          .range(first, last)
          .abortSignal(signal)
      }),
  })

type NewTimeEntry = Omit<NewRow<'ledgra_time_entries'>, 'company_id' | 'user_id'>

export const createEntry = (
  companyId: string | null,
  userId: string | undefined,
  entry: NewTimeEntry,
  isSilent = false,
) =>
  write({
    run: async () => {
      if (!userId) throw new Error('Not authenticated')
      if (!companyId) throw new Error('No company')
      requireValid(validateTimeEntry({ ...entry, user_id: userId }))
      const row = {
        ...entry,
        company_id: companyId,
        user_id: userId,
        rate: entry.rate ?? 0,
        is_billable: entry.is_billable ?? true,
      }
      return dataOf(await supabase.from('ledgra_time_entries').insert(row).select().single())!
    },
    changes: timeTables,
    success: isSilent ? undefined : 'Time entry logged',
  })

const checked = ['hours', 'rate', 'date', 'description'] as const

/** The database refuses what is billed or approved, and says so. */
export const updateEntry = (
  { id, ...patch }: { id: string } & RowChange<'ledgra_time_entries'>,
  isSilent = false,
) =>
  write({
    run: async () => {
      if (checked.some((key) => key in patch)) {
        const stand = { project_id: 'kept', user_id: 'kept', date: '2000-01-01', hours: 1 }
        requireValid(validateTimeEntry({ ...stand, ...patch }))
      }
      const rows = dataOf(
        await supabase.from('ledgra_time_entries').update(patch).eq('id', id).select('id'),
      )
      if (!rows?.length) throw new BackendError('refused', "You can't change these hours.")
    },
    changes: timeTables,
    success: isSilent ? undefined : 'Time entry updated',
  })

export const deleteEntry = (id: string, isSilent = false) =>
  write({
    run: async () => {
      const rows = dataOf(
        await supabase.from('ledgra_time_entries').delete().eq('id', id).select('id'),
      )
      if (!rows?.length) throw new BackendError('refused', "You can't delete these hours.")
    },
    changes: timeTables,
    success: isSilent ? undefined : 'Time entry deleted',
  })

/** The hours of the company that is open, newest first, as far as the filter takes them. */
export function useTimeTracking(filter: TimeFilter = {}) {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const { projects } = useProjects()
  const query = useQuery(timeEntriesOf(companyId, filter))
  const stored = query.data ?? none
  const entries = useMemo<TimeEntry[]>(() => {
    const names = new Map(projects.map(({ id, name }) => [id, name]))
    return stored.map((entry) => ({
      ...entry,
      project_name: names.get(entry.project_id) ?? 'Unknown',
    }))
  }, [stored, projects])
  const sums = useMemo(() => summarizeTime(entries), [entries])
  return {
    query,
    entries,
    isLoading: query.isLoading,
    ...sums,
    createEntry: (entry: NewTimeEntry) => createEntry(companyId, user?.id, entry),
    updateEntry,
    deleteEntry,
  }
}
