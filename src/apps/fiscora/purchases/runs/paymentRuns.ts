import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { changeDocuments } from '../../trade/documents.ts'

export type PaymentRun = Row<'ledgra_payment_runs'>

/** Bills are paid once their run is processed. */
export const stateOf = ({ status }: PaymentRun): string =>
  status === 'processed' ? 'paid' : status

export const paymentMethods = [
  { value: 'bank_transfer', label: 'Bank transfer' },
  { value: 'cheque', label: 'Cheque' },
]

export const paymentRuns = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-payment-runs', companyId],
    tables: ['ledgra_payment_runs'],
    enabled: companyId !== null,
    read: () =>
      readAll((from, to) =>
        supabase
          .from('ledgra_payment_runs')
          .select()
          .eq('company_id', companyId!)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to),
      ),
  })

/** A run with the bills it pays and where their suppliers get their money. */
export const paymentRun = (runId: string | undefined) =>
  tableQuery({
    key: ['fiscora-payment-run', runId ?? null],
    tables: [
      'ledgra_payment_runs',
      'ledgra_payment_run_lines',
      'ledgra_bills',
      'ledgra_contacts',
      'ledgra_contact_bank_details',
    ],
    enabled: runId !== undefined,
    read: async (signal) => {
      const [run, lines] = await Promise.all([
        supabase
          .from('ledgra_payment_runs')
          .select()
          .eq('id', runId!)
          .abortSignal(signal)
          .maybeSingle(),
        readAll((from, to) =>
          supabase
            .from('ledgra_payment_run_lines')
            .select(
              `*, bill:ledgra_bills (bill_number, due_date),
              vendor:ledgra_contacts (id, name, bank:ledgra_contact_bank_details (*))`,
            )
            .eq('run_id', runId!)
            .order('position')
            .order('id')
            .range(from, to),
        ),
      ])
      const found = dataOf(run)
      return found && { ...found, lines }
    },
  })
export type WholeRun = NonNullable<
  Awaited<ReturnType<NonNullable<ReturnType<typeof paymentRun>['queryFn']>>>
>

/** Bills that someone may be owed something on, whatever their currency. */
export const unpaidBills = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-unpaid-bills', companyId],
    tables: ['ledgra_bills', 'ledgra_contacts'],
    enabled: companyId !== null,
    read: async () =>
      readAll((from, to) =>
        supabase
          .from('ledgra_bills')
          .select('*, contact:ledgra_contacts (name)')
          .eq('company_id', companyId!)
          .gt('amount_due', 0)
          .in('status', ['awaiting_payment', 'partial'])
          .order('due_date')
          .order('id')
          .range(from, to),
      ),
  })

interface RunToSave {
  id?: string
  payment_date?: string
  payment_method?: string
  bank_account_id?: string | null
  currency?: string
  exchange_rate?: number | null
}

/** Keeps a run as a draft, or pays it at once. */
export const savePaymentRun = async (
  companyId: string,
  run: RunToSave,
  lines: readonly { bill_id: string; amount: number }[] | undefined,
  isPaid: boolean,
) =>
  (await changeDocuments(
    () =>
      callDatabase('ledgra_save_document', {
        p_company_id: companyId,
        p_kind: 'payment_run',
        p_document: run as Json,
        ...(lines && { p_lines: lines as unknown as Json }),
        ...(isPaid && { p_status: 'processed' }),
      }),
    isPaid ? 'Bills paid' : 'Payment run saved',
  )) as unknown as PaymentRun

export const movePaymentRun = (
  id: string,
  status: string,
  success: string,
  details: { date?: Day } = {},
) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_move_document', {
        p_kind: 'payment_run',
        p_id: id,
        p_status: status,
        p_details: details,
      }),
    success,
  )

export const noteExported = (id: string) =>
  write({
    run: () => callDatabase('ledgra_note_run_exported', { p_id: id }),
    changes: ['ledgra_payment_runs'],
    success: 'Bank file exported',
  })
