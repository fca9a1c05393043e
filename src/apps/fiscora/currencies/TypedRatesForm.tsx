import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { validateFxRateInputs } from '#lib/ledger/fxRates.ts'
import { previousMonth } from '#lib/ledger/previousMonth.ts'
import { toNumber } from '#lib/number.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useCurrencyRevaluations } from './revaluations.ts'

interface TypedRatesFormProps {
  onCreated: (id: string) => void
  onClose: () => void
}

/** Values everything that is open on a day, at rates of one's own. */
export function TypedRatesForm({ onCreated, onClose }: TypedRatesFormProps) {
  const { create } = useCurrencyRevaluations()
  const { currency: base } = useFinanceFormats()
  const [day, setDay] = useState<Day | null>(() => previousMonth(localToday()).period_end)
  const [notes, setNotes] = useState('')
  const newPair = (currency: string) => ({ key: crypto.randomUUID(), currency, rate: '' })
  const [pairs, setPairs] = useState(() => [newPair(base === 'EUR' ? 'USD' : 'EUR')])
  const change = (key: string, changes: { currency?: string; rate?: string }) =>
    setPairs((now) => now.map((pair) => (pair.key === key ? { ...pair, ...changes } : pair)))
  const submit = async () => {
    if (!day) return { day: 'Choose a date.' }
    // As typed: in the stored table a code twice would be one.
    const typed = pairs.map(({ currency, rate }) => ({ currency, rate: toNumber(rate) }))
    const [issue] = validateFxRateInputs(typed)
    if (issue) throw new Error(issue.message)
    const fx_rates = Object.fromEntries(typed.map(({ currency, rate }) => [currency, rate]))
    onCreated(await create({ revaluation_date: day, fx_rates, notes: notes.trim() || null }))
  }
  return (
    <FormDialog
      title="Revalue at your own rates"
      description="Every invoice, bill and bank balance that is open on the day counts."
      submitLabel="Compute"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Day" name="day">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <Field label="Notes" optional>
        <Input value={notes} placeholder="e.g. Rates of our auditor" onValueChange={setNotes} />
      </Field>
      <div className="col-span-2 flex flex-col gap-2">
        {pairs.map(({ key, currency, rate }) => (
          <div key={key} className="flex items-center gap-2">
            <CurrencyPicker value={currency} onChange={(next) => change(key, { currency: next })} />
            <NumericInput
              aria-label={`${currency} for one ${base}`}
              className="w-48 shrink-0"
              noFormat
              step="0.000001"
              suffix={`for one ${base}`}
              value={rate}
              onChange={(next) => change(key, { rate: next })}
            />
            <IconButton
              icon={X}
              size="icon-sm"
              label={`Remove ${currency}`}
              disabled={pairs.length === 1}
              onClick={() => setPairs((now) => now.filter((pair) => pair.key !== key))}
            />
          </div>
        ))}
        <Button
          variant="ghost"
          size="sm"
          className="self-start"
          onClick={() => setPairs((now) => [...now, newPair('GBP')])}
        >
          <Plus aria-hidden /> Add a currency
        </Button>
      </div>
    </FormDialog>
  )
}
