import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { bookedDigits, smallestAmount } from '#lib/currency.ts'
import type { Day } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { applyCredit, type Credit, dayOfUse, openInvoicesOf } from './credits.ts'

interface CreditDialogProps {
  credit: Credit
  onClose: () => void
}

/** Uses a credit on one of its customer's open invoices. */
export function ApplyCreditDialog({ credit, onClose }: CreditDialogProps) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const digits = bookedDigits(credit.currency)
  const spare = smallestAmount(credit.currency)
  const { data = [] } = useQuery(openInvoicesOf(companyId, credit.contact_id))
  // A credit is worth what it says in its own currency alone.
  const invoices = data.filter(({ currency }) => currency === credit.currency)
  const [chosen, setChosen] = useState<string>()
  const [typed, setTyped] = useState<string>()
  const invoice = invoices.find(({ id }) => id === chosen) ?? invoices[0]
  const due = invoice?.amount_due ?? 0
  const amount = typed ?? Math.min(credit.amount_remaining, due).toFixed(digits)
  const value = toNumber(amount)
  const [day, setDay] = useState<Day | null>()
  const date = day === undefined ? dayOfUse(credit, invoice) : day
  const mistake =
    value > credit.amount_remaining + spare
      ? 'Amount exceeds available credit.'
      : invoice && value > due + spare
        ? 'Amount exceeds selected invoice balance.'
        : undefined
  return (
    <FormDialog
      title="Apply credit to invoice"
      description={`Available: ${money(credit.amount_remaining, credit.currency)}`}
      submitLabel="Apply"
      size="sm"
      canSubmit={Boolean(invoice && date) && value > 0 && !mistake}
      onSubmit={async () =>
        void (await applyCredit(credit, { invoice_id: invoice!.id, amount: value, date: date! }))
      }
      onClose={onClose}
    >
      <Field label="Invoice">
        <Select
          value={invoice?.id ?? ''}
          disabled={invoices.length === 0}
          placeholder="No open invoices for this customer"
          options={invoices.map(({ id, invoice_number, amount_due, currency }) => ({
            value: id,
            label: `${invoice_number} — ${money(amount_due ?? 0, currency)} due`,
          }))}
          onValueChange={setChosen}
        />
      </Field>
      <Field label="Amount to apply" error={mistake}>
        <NumericInput
          value={amount}
          currency={credit.currency}
          prefix={credit.currency}
          onChange={setTyped}
        />
      </Field>
      <Field label="Date">
        <DatePicker value={date} onValueChange={setDay} />
      </Field>
    </FormDialog>
  )
}
