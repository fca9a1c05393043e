import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { tidy, toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { undeliveredGoods } from '../../sales/deliveries/deliveryNotes.ts'
import { documentOf } from '../../trade/documents.ts'
import {
  createSalesReturn,
  returnedOf,
  toReturnLine,
  useReturnableInvoices,
} from './salesReturns.ts'

const conditions = [
  { value: 'new', label: 'As new' },
  { value: 'used', label: 'Used' },
  { value: 'damaged', label: 'Damaged' },
]
export const refundMethods = {
  credit_note: 'Credit note',
  bank_transfer: 'Money back',
}

interface Returned {
  quantity: string
  restock: boolean
  condition: string
}
const nothing: Returned = { quantity: '', restock: true, condition: 'new' }

export function SalesReturnForm({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { figure } = useFinanceFormats()
  const invoices = useReturnableInvoices().data ?? []
  const [invoiceId, setInvoiceId] = useState<string | null>(null)
  const query = useQuery(documentOf('invoice', invoiceId))
  const before = useQuery(returnedOf(invoiceId)).data
  const inStock = useQuery(undeliveredGoods(invoiceId)).data ?? []
  const left = ({ id, quantity }: { id: string; quantity: number }) =>
    tidy(quantity - (before?.get(id) ?? 0))
  const [returned, setReturned] = useState<Record<string, Returned>>({})
  const [number, setNumber] = useState('')
  const [reason, setReason] = useState('')
  const [date, setDate] = useState<Day | null>(localToday())
  const [method, setMethod] = useState<keyof typeof refundMethods>('credit_note')
  const change = (id: string, changes: Partial<Returned>) =>
    setReturned((before) => ({ ...before, [id]: { ...(before[id] ?? nothing), ...changes } }))

  const submit = async () => {
    const invoice = invoices.find(({ id }) => id === invoiceId)
    if (!invoice) return { invoice: 'Choose the invoice that the goods were on.' }
    if (!date) return { date: 'Choose the day on which they came back.' }
    if (date < invoice.issue_date) return { date: 'The goods were invoiced later.' }
    const lines = (query.data?.lines ?? [])
      .map((line) => {
        const entry = returned[line.id] ?? nothing
        return { ...entry, line, quantity: toNumber(entry.quantity) }
      })
      .filter(({ quantity }) => quantity > 0)
    if (lines.length === 0) throw new Error('Set return quantity on at least one line')
    const over = lines.find(({ line, quantity }) => quantity > left(line))
    if (over)
      throw new Error(`${over.line.description}: only ${figure(left(over.line))} can come back.`)
    await createSalesReturn(
      companyId!,
      {
        ...(number.trim() && { rma_number: number.trim() }),
        ...(reason.trim() && { reason: reason.trim() }),
        return_date: date,
        contact_id: invoice.contact_id,
        original_invoice_id: invoice.id,
        refund_method: method,
        currency: invoice.currency,
        exchange_rate: invoice.exchange_rate,
      },
      lines.map((entry) =>
        toReturnLine({
          ...entry,
          before: before?.get(entry.line.id) ?? 0,
          currency: invoice.currency,
        }),
      ),
    )
    return {}
  }

  return (
    <FormDialog
      title="New return"
      submitLabel="Create return"
      size="lg"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Invoice" name="invoice">
        <Combobox
          options={invoices.map(({ id, invoice_number, contact }) => ({
            value: id,
            text: `${invoice_number} · ${contact?.name ?? 'Walk-in Customer'}`,
          }))}
          value={invoiceId}
          onValueChange={setInvoiceId}
          placeholder={invoices.length ? 'Select…' : 'Nothing was invoiced yet'}
        />
      </Field>
      <Field label="Came back on" name="date">
        <DatePicker value={date} onValueChange={setDate} />
      </Field>
      <Field label="RMA number" optional>
        <Input value={number} placeholder="Next in sequence" onValueChange={setNumber} />
      </Field>
      {invoiceId && (
        <div className="col-span-full">
          <QueryView query={query} failure="The invoice could not be loaded.">
            {(found) => (
              <table className="w-full [&_td]:h-11 [&_td]:px-2 [&_th]:h-9 [&_th]:px-2 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
                <thead>
                  <tr className="border-b text-left">
                    <th>Item</th>
                    <th className="w-24 text-right">Can come back</th>
                    <th className="w-28 text-right">Returned</th>
                    <th className="w-32">Condition</th>
                    <th className="w-32">Restock</th>
                  </tr>
                </thead>
                <tbody className="divide-y">
                  {found?.lines.map(({ id, description, quantity, item_id }) => {
                    const entry = returned[id] ?? nothing
                    const name = description ?? 'line'
                    return (
                      <tr key={id}>
                        <td>{name}</td>
                        <td className="text-right tabular-nums">
                          {figure(left({ id, quantity }))}
                        </td>
                        <td>
                          <NumericInput
                            aria-label={`Return quantity for ${name}`}
                            step="any"
                            className="[&_input]:text-right"
                            value={entry.quantity}
                            onChange={(text) => change(id, { quantity: text })}
                          />
                        </td>
                        <td>
                          <Select
                            aria-label={`Condition of ${name}`}
                            className="w-full"
                            options={conditions}
                            value={entry.condition}
                            onValueChange={(condition) =>
                              change(id, { condition, restock: condition !== 'damaged' })
                            }
                          />
                        </td>
                        <td>
                          {item_id && (
                            <Checkbox
                              label="To stock"
                              checked={entry.restock}
                              onCheckedChange={(restock) => change(id, { restock })}
                            />
                          )}
                        </td>
                      </tr>
                    )
                  })}
                </tbody>
              </table>
            )}
          </QueryView>
        </div>
      )}
      {inStock.length > 0 && (
        <Notice tone="warning" className="col-span-full">
          Not delivered yet, so nothing is put back into stock:{' '}
          {inStock.map(({ description }) => description).join(', ')}.
        </Notice>
      )}
      <Field label="Refund">
        <Select
          options={Object.entries(refundMethods).map(([value, label]) => ({
            value: value as keyof typeof refundMethods,
            label,
          }))}
          value={method}
          onValueChange={setMethod}
        />
      </Field>
      <Field label="Reason" optional>
        <Input value={reason} onValueChange={setReason} />
      </Field>
    </FormDialog>
  )
}
