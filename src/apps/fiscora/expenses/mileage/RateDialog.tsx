import { useState } from 'react'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { Day } from '#lib/day.ts'
import { type DistanceUnit, distanceUnit } from '#lib/expenses/mileage.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import type { Rate, RateInput } from './useMileage.ts'

interface RateDialogProps {
  rate?: Rate
  onSave: (rate: RateInput) => Promise<void>
  onClose: () => void
}

export function RateDialog({ rate, onSave, onClose }: RateDialogProps) {
  const formats = useFinanceFormats()
  const [name, setName] = useState(rate?.name ?? '')
  const [amount, setAmount] = useState(numberText(rate?.rate_per_unit))
  const [unit, setUnit] = useState<DistanceUnit>(distanceUnit(rate?.unit))
  const [currency, setCurrency] = useState(rate?.currency ?? formats.currency)
  const [from, setFrom] = useState<Day | null>(
    rate ? rate.effective_from : `${new Date().getFullYear()}-01-01`,
  )
  const [to, setTo] = useState<Day | null>(rate?.effective_to ?? null)

  const save = async () => {
    const value = typedNumber(amount)
    const mistakes = {
      name: name.trim() ? undefined : 'Name is required',
      amount: value === null || value < 0 ? 'Rate must be ≥ 0' : undefined,
      to: from && to && to < from ? 'It ends before it begins.' : undefined,
    }
    if (Object.values(mistakes).some(Boolean)) return mistakes
    await onSave({
      ...(rate && { id: rate.id }),
      name,
      rate_per_unit: value!,
      unit,
      currency,
      effective_from: from,
      effective_to: to,
      is_active: rate?.is_active ?? true,
    })
  }

  return (
    <FormDialog
      title={rate ? 'Edit rate' : 'Add rate'}
      submitLabel="Save rate"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name" className="col-span-full">
        <Input value={name} placeholder="Own car" onValueChange={setName} />
      </Field>
      <Field label="Rate" name="amount">
        <NumericInput value={amount} step="0.0001" noFormat onChange={setAmount} />
      </Field>
      <Field label="For each">
        <SegmentedControl<DistanceUnit>
          label="For each"
          value={unit}
          options={[
            { value: 'km', label: 'km' },
            { value: 'mile', label: 'mile' },
          ]}
          onValueChange={setUnit}
        />
      </Field>
      <Field label="Currency" className="col-span-full">
        <CurrencyPicker value={currency} onChange={setCurrency} />
      </Field>
      <Field label="From" optional>
        <DatePicker value={from} onValueChange={setFrom} />
      </Field>
      <Field label="Until" name="to" optional help="Open-ended without a day.">
        <DatePicker value={to} onValueChange={setTo} />
      </Field>
    </FormDialog>
  )
}
