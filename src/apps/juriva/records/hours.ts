import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { createEntry, deleteEntry, type StoredEntry, updateEntry } from '#apps/fiscora/public.ts'
import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { groupTime, type LegalTimeEntry, type PracticeTime } from '#lib/legal/hours.ts'
import { roundTo } from '#lib/number.ts'
import { isSample, useSampleList } from './sampled.ts'
import { sampleHours } from './samples/hours.ts'

/** Where the practice's hours go to. */
export interface Books {
  company: string
  currency: string
  canBill: boolean
  /** Nobody else is there who would approve hours. */
  isAlone: boolean
  /** What an hour of the reader cost last. */
  rate: number | null
  /** What it costs in each matter where that is known. */
  rates: Record<string, number>
}

/** What an hour of the reader costs in a matter. */
export const rateIn = (books: Books | null | undefined, matterId: string): number | null =>
  books?.rates[matterId] ?? books?.rate ?? null

/** The workspace's books; null while it has none that the reader may see. */
export const useBooks = (scopeId: string | undefined) =>
  useQuery(
    tableQuery<Books | null>({
      key: ['juriva-books', scopeId ?? null],
      tables: [
        'ledgra_companies',
        'ledgra_members',
        'ledgra_projects',
        'ledgra_project_members',
        'ledgra_time_entries',
        'juriva_matters',
        'workspace_members',
      ],
      enabled: Boolean(scopeId) && !isSample(scopeId),
      read: async () =>
        (await callDatabase('juriva_books', {
          p_workspace_id: scopeId ?? '',
        })) as unknown as Books | null,
    }),
  )

/** What was worked on all matters in the last so many days, newest first. */
export function usePracticeTime(scopeId: string | undefined, days: number) {
  const own = isSample(scopeId) ? undefined : scopeId
  const books = useBooks(own)
  const samples = useSampleList(sampleHours)
  useLiveRows(['ledgra_time_entries'], 'company_id', books.data?.company)
  const query = useQuery(
    tableQuery<PracticeTime>({
      key: ['juriva-hours', own ?? null, days],
      tables: ['ledgra_time_entries', 'ledgra_invoices', 'juriva_matters'],
      enabled: Boolean(own),
      read: async () =>
        (await callDatabase('juriva_hours', {
          p_workspace_id: own ?? '',
          p_from: addDays(localToday(), 1 - days),
          // Colleagues further east are a day ahead.
          p_to: addDays(localToday(), 1),
        })) as unknown as PracticeTime,
    }),
  )
  const made = useMemo(() => {
    const from = addDays(localToday(), 1 - days)
    return groupTime(samples.filter(({ date }) => date >= from))
  }, [samples, days])
  return isSample(scopeId) ? { data: made, error: null, refetch: () => undefined } : query
}

/** An entry of the books as the practice shows it. */
export const asLegalTime = (entry: StoredEntry, matter: MatterName): LegalTimeEntry => ({
  id: entry.id,
  matter_id: matter.id,
  matter: matter.title,
  user_id: entry.user_id,
  date: entry.date,
  description: entry.description ?? '',
  duration_minutes: roundTo(entry.hours * 60, 2),
  billable: entry.is_billable,
  rate: entry.rate,
  billed: entry.invoice_id !== null,
  invoice_line_id: entry.invoice_line_id,
})

interface MatterName {
  id: string
  title: string
}

/** The matter's project in the books, made when it is first needed. */
export const openProject = (matterId: string) =>
  write({
    run: () => callDatabase('juriva_open_project', { p_matter_id: matterId }),
    changes: ['juriva_matters', 'ledgra_projects', 'ledgra_contacts'],
    failure: 'The books can’t take hours of this matter yet',
  })

export interface TimeDraft {
  date: Day
  hours: number
  rate: number
  is_billable: boolean
  description: string
}

/** Enters hours, or changes those that were opened. */
export async function saveTime(
  matter: MatterName,
  draft: TimeDraft,
  { id, userId, company }: { id?: string; userId?: string; company?: string },
) {
  if (isSample(matter.id)) {
    const { hours, is_billable: billable, ...rest } = draft
    const values = {
      ...rest,
      duration_minutes: roundTo(hours * 60, 2),
      billable,
      matter_id: matter.id,
      matter: matter.title,
    }
    if (id) return sampleHours().change({ changed: new Map([[id, values]]) })
    const made = { id: `sample-${crypto.randomUUID()}`, created_at: new Date().toISOString() }
    return sampleHours().change({
      added: [{ ...values, ...made, user_id: 'sample-mara', billed: false }],
    })
  }
  if (id) return updateEntry({ id, ...draft })
  const project_id = await openProject(matter.id)
  return createEntry(company ?? null, userId, { ...draft, project_id })
}

/** Whoever may not see the books hears of none. */
export async function hasUnbilledHours(matter: { project_id: string | null }): Promise<boolean> {
  if (!matter.project_id) return false
  const { data } = await supabase
    .from('ledgra_time_entries')
    .select('id')
    .match({ project_id: matter.project_id, is_billable: true })
    .is('invoice_id', null)
    .limit(1)
  return Boolean(data?.length)
}

export const removeTime = async (id: string) => {
  if (isSample(id)) sampleHours().change({ removed: [id] })
  else await deleteEntry(id)
}
