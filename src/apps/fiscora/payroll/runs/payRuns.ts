import { type Row, supabase, type TableName } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import { addDays, type Day } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import type { UnsettledPay } from '#lib/payroll/draft.ts'
import type { PayLineFigures, PayPeriod } from '#lib/payroll/payLine.ts'
import { sayClosed } from '../../kit/friendlyErrorMessage.ts'
import { invalidateFinanceSummaries } from '../../kit/invalidateFinanceSummaries.ts'

export type PayRun = Row<'ledgra_pay_runs'>
export type PayRunLine = Row<'ledgra_pay_run_lines'>

export const payRuns = defineRecords({
  table: 'ledgra_pay_runs',
  key: 'fiscora-pay-runs',
  scope: 'company_id',
  order: [
    ['pay_period_end', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: { removed: 'Pay run deleted' },
  alsoChanges: ['ledgra_pay_run_lines', 'ledgra_audit_log'],
})

/** The company's own tax tables. */
export const taxTables = defineRecords({
  table: 'ledgra_tax_tables',
  key: 'fiscora-tax-tables',
  scope: 'company_id',
  order: [
    ['country', 'asc'],
    ['year', 'desc'],
  ],
  messages: { added: 'Tax table saved', updated: 'Tax table saved' },
  alsoChanges: ['ledgra_audit_log'],
})

/** A pay run with a line for everyone in it, and what was made of it. The files themselves are read when opened. */
export const payRun = (runId: string | undefined) =>
  tableQuery({
    key: ['fiscora-pay-run', runId ?? null],
    tables: [
      'ledgra_pay_runs',
      'ledgra_pay_run_lines',
      'ledgra_payslips',
      'ledgra_bank_files',
      'ledgra_bank_accounts',
    ],
    enabled: runId !== undefined,
    read: async (signal) => {
      const [run, lines, payslips, files] = await Promise.all([
        supabase
          .from('ledgra_pay_runs')
          .select('*, bank:ledgra_bank_accounts (account_name)')
          .eq('id', runId!)
          .abortSignal(signal)
          .maybeSingle(),
        readAll((from, to) =>
          supabase
            .from('ledgra_pay_run_lines')
            .select()
            .eq('pay_run_id', runId!)
            .order('position')
            .order('id')
            .range(from, to),
        ),
        readAll((from, to) =>
          supabase
            .from('ledgra_payslips')
            .select('id, pay_run_line_id, employee_id, sent_at, created_at')
            .eq('pay_run_id', runId!)
            .order('created_at', { ascending: false })
            .order('id')
            .range(from, to),
        ),
        supabase
          .from('ledgra_bank_files')
          .select('id, format, file_name, total_amount, record_count, generated_at')
          .eq('pay_run_id', runId!)
          .order('generated_at', { ascending: false })
          .abortSignal(signal),
      ])
      const found = dataOf(run)
      return found && { ...found, lines, payslips, files: dataOf(files) ?? [] }
    },
  })
export type WholePayRun = NonNullable<
  Awaited<ReturnType<NonNullable<ReturnType<typeof payRun>['queryFn']>>>
>

/** Who is in a pay run for some of these days already, with its number where it is this company's. */
export const peopleInPayRuns = (companyId: string | null, start: Day | null, end: Day | null) =>
  tableQuery({
    key: ['fiscora-people-in-pay-runs', companyId, start, end],
    tables: ['ledgra_pay_runs', 'ledgra_pay_run_lines', 'ledgra_employees', 'crewden_employees'],
    enabled: Boolean(companyId && start && end && start <= end),
    read: async () =>
      (await callDatabase('ledgra_people_in_pay_runs', {
        p_company_id: companyId!,
        p_start: start!,
        p_end: end!,
      })) as Record<string, string>,
  })

const changed: readonly TableName[] = [
  'ledgra_pay_runs',
  'ledgra_pay_run_lines',
  'ledgra_number_sequences',
  'ledgra_audit_log',
]

export interface LineToSave extends PayLineFigures {
  employee_id: string
  employee_name: string
  department: string | null
  /** What was agreed on top and is in here. */
  adjustment_ids: string[]
}

interface RunToSave extends PayPeriod {
  currency: string
  exchange_rate?: number | null
}

/** What the database fills in by itself, since nobody in the pay run has anything there. */
function withoutEmptyColumns(lines: readonly object[]): object[] {
  const given = new Set(['gross_pay', 'net_pay'])
  const isEmpty = (value: unknown) => !value || (Array.isArray(value) && value.length === 0)
  for (const line of lines)
    for (const [key, value] of Object.entries(line)) if (!isEmpty(value)) given.add(key)
  return lines.map((line) =>
    Object.fromEntries(Object.entries(line).filter(([key]) => given.has(key))),
  )
}

/** More would hold up whoever works at the same time. */
const linesAtOnce = 500

/** A new pay run with its payslips. For thousands of people, every column that isn't sent is time saved. */
export const savePayRun = (
  companyId: string,
  run: RunToSave,
  lines: readonly object[],
  success?: string,
) =>
  write({
    run: async () => {
      const given = withoutEmptyColumns(lines)
      const first = given.slice(0, linesAtOnce)
      const lines_missing = given.length - first.length
      let saved = (await callDatabase('ledgra_save_pay_run', {
        p_company_id: companyId,
        p_run: { ...run, ...(lines_missing > 0 && { lines_missing }) } as unknown as Json,
        p_lines: first as unknown as Json,
      })) as unknown as PayRun
      try {
        for (let at = linesAtOnce; at < given.length; at += linesAtOnce)
          saved = (await callDatabase('ledgra_add_pay_run_lines', {
            p_id: saved.id,
            p_lines: given.slice(at, at + linesAtOnce) as unknown as Json,
          })) as unknown as PayRun
      } catch (error) {
        await supabase.from('ledgra_pay_runs').delete().eq('id', saved.id)
        throw error
      }
      return saved
    },
    changes: changed,
    success,
  })

/**
 * Writes what changed of many payslips, unless somebody else has changed the draft since it was read. Should it end on the
 * way, each payslip is right by itself, and the others are still as they were.
 */
export const changePayRunLines = (
  { id, updated_at }: Pick<PayRun, 'id' | 'updated_at'>,
  lines: readonly { id: string }[],
  success: string,
) =>
  write({
    run: async () => {
      let seen = updated_at
      for (let at = 0; at < lines.length; at += linesAtOnce) {
        const saved = await callDatabase('ledgra_change_pay_run_lines', {
          p_id: id,
          p_seen: seen,
          p_lines: lines.slice(at, at + linesAtOnce) as unknown as Json,
        })
        seen = (saved as unknown as PayRun).updated_at
      }
    },
    changes: changed,
    success,
    untilShown: true,
  })

/** Leaves someone out of a draft. A later pay run for the same days offers them again. */
export const takeOut = ({ id, employee_name }: PayRunLine) =>
  write({
    run: () => callDatabase('ledgra_drop_pay_run_line', { p_line_id: id }),
    changes: changed,
    success: `${employee_name} was taken out`,
    untilShown: true,
  })

/** Saves the figures of one payslip. */
export const savePayRunLine = (line: { id: string } & Partial<PayRunLine>) =>
  write({
    run: () => callDatabase('ledgra_save_pay_run_line', { p_line: line as unknown as Json }),
    changes: changed,
    success: 'Payslip saved',
    untilShown: true,
  })

interface MoveDetails {
  net_total?: number
  bank_account_id?: string
  date?: Day
  exchange_rate?: number
  reason?: string
}

/** Approves or pays a pay run, or takes it back by one step, with all that this posts. */
export async function movePayRun(
  { id, status: from }: Pick<PayRun, 'id' | 'status'>,
  status: 'approved' | 'paid' | 'draft',
  details: MoveDetails,
  success: string,
): Promise<void> {
  await write({
    run: () =>
      callDatabase('ledgra_move_pay_run', {
        p_id: id,
        p_status: status,
        p_details: { ...details, from } as Json,
      }).catch(sayClosed),
    changes: [
      ...changed,
      'ledgra_journal_entries',
      'ledgra_journal_lines',
      'ledgra_bank_transactions',
      'ledgra_bank_accounts',
    ],
    success,
  })
  invalidateFinanceSummaries(queryClient)
}

/** What was settled of a pay run's payslips since, by payslip. */
export const settledSince = (runId: string, enabled: boolean) =>
  tableQuery({
    key: ['fiscora-settled-pay', runId],
    tables: ['crewden_payroll_adjustments', 'ledgra_pay_run_lines'],
    enabled,
    read: async () => {
      const corrections = await readAll((from, to) =>
        supabase
          .from('crewden_payroll_adjustments')
          .select('id, amount, line:ledgra_pay_run_lines!inner (id, pay_run_id)')
          .eq('line.pay_run_id', runId)
          .neq('status', 'rejected')
          .order('id')
          .range(from, to),
      )
      const settled = new Map<string, number>()
      for (const { amount, line } of corrections)
        settled.set(line.id, exactSum([settled.get(line.id) ?? 0, amount]))
      return settled
    },
  })

/** Has the next pay run settle what changed after this one. HR holds it until then. */
export const settleWithNext = (
  workspaceId: string,
  run: PayRun,
  changes: readonly UnsettledPay[],
) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('crewden_payroll_adjustments')
          .insert(
            changes.map(({ line, amount }) => ({
              workspace_id: workspaceId,
              employee_id: line.employee_id.replace(/^hr-/, ''),
              adjustment_type: 'correction',
              category: 'correction',
              amount,
              currency: run.currency,
              effective_date: addDays(run.pay_period_end, 1),
              description: `Correction of ${run.run_number}`,
              corrects_line_id: line.id,
              status: 'approved',
            })),
          )
          .select('id'),
      ),
    changes: ['crewden_payroll_adjustments'],
    success: 'The next pay run settles it',
  })

/** Approves what the caller sees, where it is needed at a rate that they typed. */
export async function approvePayRun(run: PayRun, exchangeRate?: number | null): Promise<void> {
  const { net_total } = run
  const details = { net_total, ...(exchangeRate && { exchange_rate: exchangeRate }) }
  await movePayRun(run, 'approved', details, 'Pay run approved')
}
