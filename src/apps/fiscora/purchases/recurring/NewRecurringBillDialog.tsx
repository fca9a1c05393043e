import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { capitalize } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ContactPicker } from '../../trade/ContactPicker.tsx'
import type { NewRecurringBill } from './recurringBills.ts'

const frequencies = ['weekly', 'monthly', 'quarterly', 'yearly'].map((value) => ({
  value,
  label: capitalize(value),
}))
const today = () => localToday()

interface NewRecurringBillDialogProps {
  onCreate: (bill: NewRecurringBill) => Promise<unknown>
  onClose: () => void
}

export function NewRecurringBillDialog({ onCreate, onClose }: NewRecurringBillDialogProps) {
  const { currency } = useFinanceFormats()
  const [name, setName] = useState('')
  const [vendor, setVendor] = useState<string | null>(null)
  const [amount, setAmount] = useState('')
  const [frequency, setFrequency] = useState('monthly')
  const [day, setDay] = useState<string | null>(today())
  return (
    <FormDialog
      title="New Recurring Bill"
      submitLabel="Create"
      // A bill without a vendor or an amount could never be posted.
      canSubmit={name.trim() !== '' && toNumber(amount) > 0}
      onSubmit={async () => {
        if (!vendor) return { vendor: 'Choose who sends the bill.' }
        await onCreate({
          name: name.trim(),
          contact_id: vendor,
          amount,
          frequency,
          start_date: day ?? today(),
        })
      }}
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input value={name} placeholder="e.g. Office rent" onValueChange={setName} />
      </Field>
      <Field label="Vendor" name="vendor">
        <ContactPicker
          kind="vendor"
          value={vendor}
          onValueChange={(contact) => setVendor(contact?.id ?? null)}
        />
      </Field>
      <Field label="Amount">
        <NumericInput value={amount} currency={currency} prefix={currency} onChange={setAmount} />
      </Field>
      <Field label="Frequency">
        <Select value={frequency} options={frequencies} onValueChange={setFrequency} />
      </Field>
      <Field label="Start Date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
    </FormDialog>
  )
}
