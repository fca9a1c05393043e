import type { Row } from '#core/data/client.ts'
import { BackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Day } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { readObject } from '#lib/read.ts'
import { invalidateFinanceSummaries } from '../kit/invalidateFinanceSummaries.ts'

export type TaxReturn = Row<'ledgra_tax_returns'>

export const returnTypes: Record<string, string> = {
  vat100: 'VAT return',
  gst: 'GST return',
  sales_tax: 'Sales tax return',
  other: 'Other return',
}

/** The one step that follows each status. */
export const nextStatus: Record<string, 'filed' | 'paid' | undefined> = {
  computed: 'filed',
  filed: 'paid',
}

export const taxReturns = defineRecords({
  table: 'ledgra_tax_returns',
  key: 'fiscora-tax-return-list',
  scope: 'company_id',
  order: [
    ['period_end', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: { added: 'Return computed', removed: 'Deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

interface ReturnRequest {
  return_type: string
  period_start: Day
  period_end: Day
  jurisdiction_id: string | null
}

/** Writes a return for a period; the database fills in what the books say. */
export async function computeTaxReturn(
  companyId: string | null,
  { jurisdiction_id, ...request }: ReturnRequest,
): Promise<void> {
  if (!companyId) throw new Error('No company')
  await taxReturns.add({
    company_id: companyId,
    ...request,
    jurisdiction_id: jurisdiction_id || null,
  })
}

/** Takes a return one step on. When the books have changed since it was computed, it comes back as it was. */
export async function moveTaxReturn(
  { id, status }: TaxReturn,
  reference: string,
): Promise<TaxReturn> {
  const next = nextStatus[status]
  if (!next) throw new Error('This return is closed.')
  const moved = await write({
    run: async () => {
      const [row] = await callDatabase('ledgra_move_tax_return', {
        p_id: id,
        p_status: next,
        p_reference: reference,
      })
      if (!row) throw new BackendError('refused', 'This return no longer exists.')
      return row
    },
    changes: [
      'ledgra_tax_returns',
      'ledgra_journal_entries',
      'ledgra_journal_lines',
      'ledgra_audit_log',
    ],
    success: (row) => (row.status === next ? `Marked ${next}` : ''),
    failure: false,
  })
  invalidateFinanceSummaries(queryClient)
  return moved
}

/** What a return says, in the company's currency. */
export function totalsOf({ totals }: TaxReturn) {
  const kept = readObject(totals)
  const figure = (key: string) => toNumber(kept[key])
  return {
    salesSubtotal: figure('sales_subtotal'),
    taxCollected: figure('tax_collected'),
    invoiceCount: figure('invoice_count'),
    outputTax: figure('output_tax'),
    inputTax: figure('input_tax'),
    netDue: figure('net_due'),
    lateEntries: figure('late_entries'),
  }
}
