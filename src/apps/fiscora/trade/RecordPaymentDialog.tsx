import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { bookedDigits, smallestAmount } from '#lib/currency.ts'
import { localToday } from '#lib/day.ts'
import { exactSum, numberText, toNumber } from '#lib/number.ts'
import { useCompanyRate } from '../currencies/useCompanyRate.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import type { PaymentEntry } from './documents.ts'
import { MoneyPlaceField, useMoneyPlace } from './MoneyPlace.tsx'

interface RecordPaymentDialogProps {
  amountDue: number
  currency: string
  /** Of the document; a payment in another currency is booked at the rate of its own day. */
  exchangeRate: number | null
  title?: string
  onSubmit: (payment: PaymentEntry) => Promise<unknown>
  onClose: () => void
}

export function RecordPaymentDialog({
  amountDue,
  currency,
  exchangeRate,
  title = 'Record Payment',
  onSubmit,
  onClose,
}: RecordPaymentDialogProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const digits = bookedDigits(currency)
  // Sent again after a lost answer, it is still the same payment.
  const [id] = useState(() => crypto.randomUUID())
  const [amount, setAmount] = useState(amountDue.toFixed(digits))
  const [day, setDay] = useState<string | null>(localToday())
  const [method, setMethod] = useState('')
  const [reference, setReference] = useState('')
  // Money is worth what it is on the day on which it comes, whatever the document was booked at.
  const ofDay = useCompanyRate(currency, day)
  const [typed, setTyped] = useState<string>()
  const rate = typed ?? numberText(ofDay === undefined ? null : (ofDay ?? exchangeRate))
  const place = useMoneyPlace(companyId, currency)

  const rest = exactSum([toNumber(amount), -amountDue])
  const isTooMuch = rest > smallestAmount(currency)
  const [keepsRest, setKeepsRest] = useState(false)

  const submit = async () => {
    await onSubmit({
      id,
      amount: toNumber(amount),
      payment_date: day ?? localToday(),
      ...(isTooMuch && { keeps_rest: true }),
      ...(method.trim() && { payment_method: method.trim() }),
      ...(reference.trim() && { reference: reference.trim() }),
      ...(place.bankAccountId && { bank_account_id: place.bankAccountId }),
      ...(exchangeRate && toNumber(rate) > 0 && { exchange_rate: toNumber(rate) }),
    })
  }
  return (
    <FormDialog
      title={title}
      canSubmit={amount !== '' && (!isTooMuch || keepsRest)}
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Amount *">
        <NumericInput value={amount} currency={currency} prefix={currency} onChange={setAmount} />
      </Field>
      {isTooMuch && (
        <Checkbox
          className="col-span-full"
          label={`Keep the rest as credit: ${formats.money(rest, currency)}`}
          description={`${formats.money(amountDue, currency)} is owed.`}
          checked={keepsRest}
          onCheckedChange={setKeepsRest}
        />
      )}
      <Field label="Payment Date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <Field label="Method" optional>
        <Input value={method} placeholder="Bank transfer" onValueChange={setMethod} />
      </Field>
      <Field label="Reference" optional>
        <Input value={reference} placeholder="CHK-1234" onValueChange={setReference} />
      </Field>
      <MoneyPlaceField place={place} />
      {exchangeRate && (
        <Field label={`${currency} for one ${formats.currency}`}>
          <NumericInput value={rate} step="0.0001" noFormat onChange={setTyped} />
        </Field>
      )}
    </FormDialog>
  )
}
