import { useState } from 'react'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ContactPicker } from '../../trade/ContactPicker.tsx'
import { MoneyPlaceField, useMoneyPlace } from '../../trade/MoneyPlace.tsx'
import { createRetainer } from './retainers.ts'

export function RetainerForm({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const [contactId, setContactId] = useState<string | null>(null)
  const [amount, setAmount] = useState('')
  const [currency, setCurrency] = useState(formats.currency)
  const [day, setDay] = useState<Day | null>(localToday())
  const [rate, setRate] = useState('')
  const [number, setNumber] = useState('')
  const isForeign = currency !== formats.currency
  const [description, setDescription] = useState('')
  const place = useMoneyPlace(companyId, currency)
  const changeCurrency = (next: string) => {
    // A rate is that of its currency alone.
    if (next !== currency) setRate('')
    setCurrency(next)
  }
  const create = async () => {
    if (!contactId) return { contact: 'Customer is required' }
    if (!(toNumber(amount) > 0)) return { amount: 'Amount must be greater than zero.' }
    await createRetainer(
      companyId!,
      {
        contact_id: contactId,
        amount: toNumber(amount),
        currency,
        issue_date: day!,
        description: description.trim(),
        ...(isForeign && toNumber(rate) > 0 && { exchange_rate: toNumber(rate) }),
        ...(number.trim() && { retainer_number: number.trim() }),
      },
      place.bankAccountId,
    )
  }
  return (
    <FormDialog
      title="New retainer"
      description="An advance for work to come. You use it on invoices later."
      submitLabel="Create retainer"
      canSubmit={day !== null}
      onSubmit={create}
      onClose={onClose}
    >
      <Field label="Customer" name="contact" className="col-span-2">
        <ContactPicker
          kind="customer"
          value={contactId}
          onValueChange={(contact) => {
            setContactId(contact?.id ?? null)
            if (contact?.currency) changeCurrency(contact.currency)
          }}
        />
      </Field>
      <Field label="Amount" name="amount">
        <NumericInput
          aria-label="Retainer amount"
          value={amount}
          currency={currency}
          onChange={setAmount}
        />
      </Field>
      <Field label="Currency">
        <CurrencyPicker value={currency} onChange={changeCurrency} />
      </Field>
      {isForeign && (
        <Field
          label={`${currency} for one ${formats.currency}`}
          optional
          help="The day's rate, where one is known."
          className="col-span-2"
        >
          <NumericInput value={rate} step="0.0001" noFormat onChange={setRate} />
        </Field>
      )}
      <Field label="Received on">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <MoneyPlaceField place={place} />
      <Field label="Description" optional className="col-span-2">
        <Input
          value={description}
          placeholder="What is this advance for?"
          onValueChange={setDescription}
        />
      </Field>
      <Field label="Retainer number" optional help="The next one in line unless you enter another.">
        <Input value={number} onValueChange={setNumber} />
      </Field>
    </FormDialog>
  )
}
