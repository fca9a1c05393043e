import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import type { LedgerAccount } from '#lib/ledger/accounts.ts'
import { dimensionLabel } from '#lib/ledger/dimensions.ts'
import { type FormLine, journalTotals, validateJournalEntry } from '#lib/ledger/journal.ts'
import { postingChanges } from '#lib/ledger/postingChanges.ts'
import { readTypedNumber } from '#lib/numericText.ts'
import { containingInGroup } from '#lib/searchPattern.ts'
import { invalidateFinanceSummaries } from '../../kit/invalidateFinanceSummaries.ts'

export type JournalEntry = Row<'ledgra_journal_entries'>
export type JournalLine = Row<'ledgra_journal_lines'>
/** An entry with what its debits come to, in its own currency. */
export type ListedEntry = JournalEntry & { total: number }
export type JournalLineView = JournalLine & {
  account_name: string
  account_code: string | null
  contact_name?: string
  project_name?: string
  class_label?: string
  cost_center_label?: string
  location_label?: string
}

interface Named {
  name: string
}
interface Coded extends Named {
  code: string
}
const labelOf = (value: Coded | null) => (value ? dimensionLabel(value) : undefined)

export const journalStatuses = { all: 'All', posted: 'Posted', draft: 'Drafts' } as const

export interface EntryFilter {
  status: keyof typeof journalStatuses
  search: string
  from: Day | null
  to: Day | null
}

/** Nobody reads further down a list than this; a search or a period brings the others up. */
export const listedEntries = 500

/** The lines that a search means: those of an amount, or of accounts by their name or code. */
function linesMeant(text: string, chart: readonly LedgerAccount[], locale: string): string[] {
  const { number } = readTypedNumber(text, locale, { decimals: true })
  const wanted = text.toLowerCase()
  const meant = chart.filter(
    ({ name, code }) => name.toLowerCase().includes(wanted) || code?.toLowerCase() === wanted,
  )
  return [
    ...(number ? [`debit.eq.${number}`, `credit.eq.${number}`] : []),
    // As many as an address holds.
    ...(meant.length > 0 ? [`account_id.in.(${meant.slice(0, 100).map(({ id }) => id)})`] : []),
  ]
}

/** The newest entries that fit, by date. */
export const entriesOf = (
  companyId: string | null,
  filter: EntryFilter,
  chart: readonly LedgerAccount[],
  locale: string,
) => {
  const text = filter.search.trim()
  const lines = text ? linesMeant(text, chart, locale) : []
  return tableQuery<ListedEntry[]>({
    key: ['fiscora-journal-entries', companyId, filter, lines],
    tables: ['ledgra_journal_entries'],
    enabled: companyId !== null,
    read: async (signal) => {
      let query = supabase
        .from('ledgra_journal_entries')
        .select('*, ledgra_journal_lines (debit), meant:ledgra_journal_lines ()')
        .eq('company_id', companyId!)
      if (filter.status !== 'all') query = query.eq('is_posted', filter.status === 'posted')
      if (filter.from) query = query.gte('date', filter.from)
      if (filter.to) query = query.lte('date', filter.to)
      if (text) {
        const like = containingInGroup(text)
        const own = `entry_number.ilike.${like},description.ilike.${like},reference.ilike.${like}`
        if (lines.length > 0) query = query.or(lines.join(), { referencedTable: 'meant' })
        query = query.or(lines.length > 0 ? `${own},meant.not.is.null` : own)
      }
      const rows = dataOf(
        await query
          .order('date', { ascending: false })
          .order('created_at', { ascending: false })
          .order('id')
          .limit(listedEntries)
          .abortSignal(signal),
      ) as unknown as (JournalEntry & { ledgra_journal_lines: { debit: number }[] })[]
      return rows.map(({ ledgra_journal_lines: lines, ...entry }) => ({
        ...entry,
        total: journalTotals(lines).totalDebits,
      }))
    },
  })
}

export const entryOf = (id: string | null) =>
  tableQuery<JournalEntry | null>({
    key: ['fiscora-journal-entry', id],
    tables: ['ledgra_journal_entries'],
    enabled: id !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_journal_entries')
          .select()
          .eq('id', id!)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

export const linesOf = (entryId: string | null) =>
  tableQuery<JournalLineView[]>({
    key: ['fiscora-journal-lines', entryId],
    tables: [
      'ledgra_journal_lines',
      'ledgra_accounts',
      'ledgra_contacts',
      'ledgra_projects',
      'ledgra_classes',
      'ledgra_cost_centers',
      'ledgra_locations',
    ],
    enabled: entryId !== null,
    read: async (signal) => {
      const rows = dataOf(
        await supabase
          .from('ledgra_journal_lines')
          .select(
            '*, ledgra_accounts (name, code), ledgra_contacts (name), ledgra_projects (name), ledgra_classes (name, code), ledgra_cost_centers (name, code), ledgra_locations (name, code)',
          )
          .eq('journal_entry_id', entryId!)
          .order('position')
          .order('id')
          .abortSignal(signal),
      ) as unknown as (JournalLine & {
        ledgra_accounts: Named & { code: string | null }
        ledgra_contacts: Named | null
        ledgra_projects: Named | null
        ledgra_classes: Coded | null
        ledgra_cost_centers: Coded | null
        ledgra_locations: Coded | null
      })[]
      return rows.map(
        ({
          ledgra_accounts: account,
          ledgra_contacts: contact,
          ledgra_projects: project,
          ledgra_classes: ofClass,
          ledgra_cost_centers: costCenter,
          ledgra_locations: location,
          ...line
        }) => ({
          ...line,
          account_name: account.name,
          account_code: account.code,
          contact_name: contact?.name,
          project_name: project?.name,
          class_label: labelOf(ofClass),
          cost_center_label: labelOf(costCenter),
          location_label: labelOf(location),
        }),
      )
    },
  })

export interface EntryDraft {
  /** Chosen by the page, so that one that is sent again is known. */
  id?: string
  date: Day
  description: string
  reference?: string | null
  notes?: string | null
  currency?: string | null
  exchange_rate?: number | null
  /** The user was told that the period is closed, and may post into it. */
  overrides_lock?: boolean
  lines: readonly Partial<FormLine>[]
  post?: boolean
}

/** Any change of the ledger, with all that shows it read again. */
async function change(
  run: () => Promise<JournalEntry[]>,
  success: (entry: JournalEntry) => string,
): Promise<JournalEntry> {
  const entry = await write({
    run: async () => {
      const [row] = await run()
      if (!row) throw new BackendError('unknown', 'There was nothing to post.')
      return row
    },
    changes: postingChanges,
    success,
    failure: false,
  })
  invalidateFinanceSummaries(queryClient)
  return entry
}

/** Writes an entry with its lines, as a draft or posted. */
export async function createJournalEntry(
  companyId: string | null,
  { lines, post = false, ...entry }: EntryDraft,
): Promise<JournalEntry> {
  if (!companyId) throw new Error('Missing context')
  const [issue] = validateJournalEntry(lines)
  if (issue) throw new Error(issue.message)
  return change(
    () =>
      callDatabase('ledgra_post_entry', {
        p_company_id: companyId,
        p_entry: entry as unknown as Json,
        p_lines: lines.map(({ _key, ...line }) => line) as unknown as Json,
        p_post: post,
      }),
    (row) => (post ? `${row.entry_number} posted` : 'Draft saved'),
  )
}

interface Reversal {
  entryId: string
  reversalDate?: Day
  reason?: string
  overridesLock?: boolean
}

/** Takes a posted entry back with a new one whose sides are swapped. */
export const reverseJournalEntry = ({ entryId, reversalDate, reason, overridesLock }: Reversal) =>
  change(
    () =>
      callDatabase('ledgra_reverse_entry', {
        p_entry_id: entryId,
        ...(reversalDate && { p_date: reversalDate }),
        ...(reason?.trim() && { p_reason: reason.trim() }),
        ...(overridesLock && { p_overrides_lock: true }),
      }),
    (row) => `${row.reference ?? 'Entry'} reversed by ${row.entry_number}`,
  )

/** Drafts alone; the database keeps what is posted. */
export const deleteJournalEntry = (id: string) =>
  write({
    run: () => removeRow('ledgra_journal_entries', id, 'Entry not found'),
    changes: postingChanges,
    success: 'Draft deleted',
  })
