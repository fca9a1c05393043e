import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import type { Day } from '#lib/day.ts'

/** Finance's pay runs, as HR sees them. */
export const runsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['crewden-payroll-runs', workspaceId ?? null],
    tables: ['ledgra_pay_runs'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const runs = supabase.from('crewden_payroll_runs').select().eq('workspace_id', workspaceId!)
      const newest = runs.order('period_end', { ascending: false }).order('id').limit(100)
      return dataOf(await newest) ?? []
    },
  })
export type PayrollRun = Awaited<
  ReturnType<NonNullable<ReturnType<typeof runsOf>['queryFn']>>
>[number]

export const payslipsOf = (runId: string) =>
  tableQuery({
    key: ['crewden-payslips', runId],
    tables: ['ledgra_pay_run_lines', 'ledgra_pay_runs'],
    read: () =>
      readAll((from, to) =>
        supabase
          .from('crewden_payslips')
          .select()
          .eq('payroll_run_id', runId)
          .order('employee_name')
          .order('id')
          .range(from, to),
      ),
  })

/** The accounts that a company can pay from. */
export const accountsOf = (companyId: string) =>
  tableQuery({
    key: ['crewden-bank-accounts', companyId],
    tables: ['ledgra_bank_accounts'],
    read: async () =>
      (await callDatabase('crewden_paying_accounts', {
        p_company_id: companyId,
      })) as unknown as { id: string; account_name: string; currency: string }[],
  })

/** Whether a draft is out of date, and whether the books lack a rate for it. Nothing of one that was approved changes any more. */
export const draftStateOf = ({ id, status }: PayrollRun) =>
  tableQuery({
    key: ['crewden-draft-state', id],
    tables: [
      'ledgra_pay_runs',
      'ledgra_pay_run_lines',
      'ledgra_employees',
      'ledgra_leave_records',
      'ledgra_tax_tables',
      'ledgra_fx_rates',
      'crewden_employees',
      'crewden_salaries',
      'crewden_sabbaticals',
      'crewden_payroll_adjustments',
    ],
    enabled: status === 'draft',
    read: (signal) => callFunction('crewden-pay-run', { run_id: id! }, signal),
  })

/** Brings a draft up to date. The server does it, so whoever asks may still approve it. */
export const workOutAgain = ({ id }: PayrollRun) =>
  write({
    run: () => callFunction('crewden-pay-run', { run_id: id!, work_out: true }),
    changes: ['ledgra_pay_runs', 'ledgra_pay_run_lines'],
    success: 'Worked out again',
  })

/** Approves a pay run and pays it, with all that finance posts for it. */
export const processPayrollRun = (
  run: PayrollRun,
  bankAccountId: string,
  paidOn: Day,
  exchangeRate?: number | null,
) =>
  write({
    run: () =>
      callDatabase('crewden_process_pay_run', {
        p_id: run.id!,
        p_net_total: Number(run.total_net),
        p_bank_account_id: bankAccountId,
        p_paid_on: paidOn,
        ...(exchangeRate && { p_exchange_rate: exchangeRate }),
      }),
    changes: [
      'ledgra_pay_runs',
      'ledgra_journal_entries',
      'ledgra_journal_lines',
      'ledgra_bank_transactions',
      'ledgra_bank_accounts',
      'ledgra_audit_log',
    ],
    success: 'Payroll processed successfully',
  })
