import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { smallestAmount } from '#lib/currency.ts'
import { type Day, localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ContactPicker } from '../../trade/ContactPicker.tsx'
import { saveDocument } from '../../trade/documents.ts'
import { openInvoicesOf } from './credits.ts'

/** A credit of one amount, open at once. One for returned goods is drafted by their return. */
export function NewCreditNoteDialog({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const [contactId, setContactId] = useState<string | null>(null)
  const [invoiceId, setInvoiceId] = useState('')
  const [day, setDay] = useState<Day | null>(localToday())
  const [number, setNumber] = useState('')
  const [total, setTotal] = useState('')
  const [reason, setReason] = useState('')
  const { data: invoices = [] } = useQuery(openInvoicesOf(companyId, contactId))
  const invoice = invoices.find(({ id }) => id === invoiceId)
  const currency = invoice?.currency ?? formats.currency
  const amount = toNumber(total)
  const isTooMuch =
    invoice !== undefined && amount - (invoice.amount_due ?? 0) > smallestAmount(currency)

  const create = async () => {
    if (!contactId) return { contact: 'Customer is required' }
    if (!(amount > 0)) return { total: 'Total must be greater than zero' }
    await saveDocument(
      companyId!,
      'credit_note',
      {
        contact_id: contactId,
        invoice_id: invoiceId || null,
        ...(number.trim() && { credit_number: number.trim() }),
        issue_date: day!,
        total: amount,
        currency,
        // What an invoice was booked at is what a credit takes off it.
        ...(invoice?.exchange_rate && { exchange_rate: invoice.exchange_rate }),
        reason: reason.trim() || null,
      },
      undefined,
      { status: 'open', success: 'Credit note created' },
    )
  }
  return (
    <FormDialog
      title="New credit note"
      submitLabel="Create"
      size="sm"
      canSubmit={!isTooMuch && day !== null}
      onSubmit={create}
      onClose={onClose}
    >
      <Field label="Customer" name="contact">
        <ContactPicker
          kind="customer"
          value={contactId}
          onValueChange={(contact) => {
            setContactId(contact?.id ?? null)
            setInvoiceId('')
          }}
        />
      </Field>
      {invoices.length > 0 && (
        <Field label="Related invoice" optional>
          <Select
            value={invoiceId}
            options={[
              { value: '', label: 'None' },
              ...invoices.map(({ id, invoice_number, amount_due, currency: own }) => ({
                value: id,
                label: `${invoice_number} — ${formats.money(amount_due ?? 0, own)} due`,
              })),
            ]}
            onValueChange={setInvoiceId}
          />
        </Field>
      )}
      <Field
        label="Total"
        name="total"
        error={isTooMuch ? 'Credit cannot exceed the selected invoice balance.' : undefined}
      >
        <NumericInput value={total} currency={currency} prefix={currency} onChange={setTotal} />
      </Field>
      <Field label="Issue date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <Field label="Reason" optional>
        <Textarea
          value={reason}
          placeholder="Damaged goods, price adjustment…"
          onChange={({ target }) => setReason(target.value)}
        />
      </Field>
      <Field label="Credit number" optional help="The next one in line unless you enter another.">
        <Input value={number} onValueChange={setNumber} />
      </Field>
    </FormDialog>
  )
}
