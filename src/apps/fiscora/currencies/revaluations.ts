import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Day } from '#lib/day.ts'
import { parseRateTable, validateFxRateInputs } from '#lib/ledger/fxRates.ts'
import { readList, readObject } from '#lib/read.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { sayClosed } from '../kit/friendlyErrorMessage.ts'
import { invalidateFinanceSummaries } from '../kit/invalidateFinanceSummaries.ts'

const computed = defineRecords({
  table: 'ledgra_fx_revaluations',
  key: 'fiscora-fx-revaluations',
  scope: 'company_id',
  order: [['period_end', 'desc']],
  messages: { added: 'Revaluation created', removed: 'Deleted' },
  alsoChanges: ['ledgra_audit_log'],
})
const typed = defineRecords({
  table: 'ledgra_currency_revaluations',
  key: 'fiscora-revaluations',
  scope: 'company_id',
  order: [['revaluation_date', 'desc']],
  messages: { added: 'Revaluation created', removed: 'Deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

/** What is open in one currency with one contact or bank. */
export interface Position {
  kind: 'invoices' | 'bills' | 'bank'
  currency: string
  /** In that currency; below 0 where the company owes it. */
  amount: number
  /** What the books hold it at, in the company's currency. */
  booked: number
  /** None is known for the day. */
  rate: number | null
  gain: number | null
}

/** A revaluation of either kind. */
export interface Revaluation {
  id: string
  /** Without one, everything that was open on the day counts. */
  from: Day | null
  day: Day
  isTyped: boolean
  isPosted: boolean
  gain: number
  positions: Position[]
  entryId: string | null
}

type Common = Row<'ledgra_fx_revaluations'> | Row<'ledgra_currency_revaluations'>
const common = ({ id, status, total_unrealized_gl, positions, journal_entry_id }: Common) => ({
  id,
  isPosted: status === 'posted',
  gain: total_unrealized_gl,
  positions: readList(positions).map(readObject) as unknown as Position[],
  entryId: journal_entry_id,
})

/** Values what is open in other currencies at the latest rates up to the period's end. */
export async function computeUnrealizedFx(
  companyId: string | null,
  period: { period_start: Day; period_end: Day },
): Promise<string> {
  if (!companyId) throw new Error('No company')
  return (await computed.add({ company_id: companyId, ...period })).id
}

/** Revaluations at rates that someone typed. */
export function useCurrencyRevaluations() {
  const { companyId } = useCompanyContext()
  const { rows: revaluations, isLoading, query } = typed.useList(companyId)
  return {
    revaluations,
    isLoading,
    query,
    create: async (form: { revaluation_date: Day; fx_rates: unknown; notes?: string | null }) => {
      if (!companyId) throw new Error('No company')
      const fx_rates = parseRateTable(form.fx_rates)
      const pairs = Object.entries(fx_rates).map(([currency, rate]) => ({ currency, rate }))
      const [issue] = validateFxRateInputs(pairs)
      if (issue) throw new Error(issue.message)
      return (await typed.add({ company_id: companyId, ...form, fx_rates })).id
    },
    remove: typed.remove,
  }
}

/** Both kinds in one list, the latest day first. */
export function useRevaluations() {
  const { companyId } = useCompanyContext()
  const stored = computed.useList(companyId).query
  const { query: own, create } = useCurrencyRevaluations()
  const data =
    stored.data && own.data
      ? [
          ...stored.data.map(
            (row): Revaluation => ({
              ...common(row),
              from: row.period_start,
              day: row.period_end,
              isTyped: false,
            }),
          ),
          ...own.data.map(
            (row): Revaluation => ({
              ...common(row),
              from: null,
              day: row.revaluation_date,
              isTyped: true,
            }),
          ),
        ].sort((a, b) => b.day.localeCompare(a.day))
      : undefined
  return {
    query: {
      data,
      error: stored.error ?? own.error,
      refetch: () => Promise.all([stored.refetch(), own.refetch()]),
    },
    create,
    remove: ({ id, isTyped }: Revaluation) => (isTyped ? typed : computed).remove(id),
  }
}

/** Books the differences on their day, and takes them back on the next. */
export async function postRevaluation(id: string): Promise<void> {
  await write({
    run: () => callDatabase('ledgra_post_revaluation', { p_id: id }).catch(sayClosed),
    changes: [
      'ledgra_fx_revaluations',
      'ledgra_currency_revaluations',
      'ledgra_journal_entries',
      'ledgra_journal_lines',
      'ledgra_number_sequences',
      'ledgra_audit_log',
    ],
    success: (entry) => (entry ? 'Revaluation posted' : 'The books hold these values already'),
  })
  invalidateFinanceSummaries(queryClient)
}

/** The day of the oldest open document in another currency from before a day, if there is one. */
const olderOpenOf = (companyId: string | null, currency: string, before: Day | null) =>
  tableQuery<Day | null>({
    key: ['fiscora-older-foreign', companyId, currency, before],
    tables: ['ledgra_invoices', 'ledgra_bills'],
    enabled: companyId !== null && before !== null,
    read: async (signal) => {
      const oldest = async (table: 'ledgra_invoices' | 'ledgra_bills', statuses: string[]) => {
        const { data, error } = await supabase
          .from(table)
          .select('issue_date')
          .eq('company_id', companyId!)
          .neq('currency', currency)
          .lt('issue_date', before!)
          .in('status', statuses)
          .gt('amount_due', 0)
          .order('issue_date')
          .limit(1)
          .abortSignal(signal)
        if (error) throw error
        return data[0]?.issue_date
      }
      const days = await Promise.all([
        oldest('ledgra_invoices', ['sent', 'viewed', 'partial', 'overdue']),
        oldest('ledgra_bills', ['awaiting_payment', 'partial', 'overdue']),
      ])
      return days.filter((day) => day !== undefined).sort()[0] ?? null
    },
  })

export const useOlderOpen = (currency: string, before: Day | null): Day | null => {
  const { companyId } = useCompanyContext()
  return useQuery(olderOpenOf(companyId, currency, before)).data ?? null
}
