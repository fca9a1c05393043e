import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { sbcPosting } from '#lib/grants/postings.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { type JournalPosting, queueSbcPostings } from './journalPostings.ts'

interface ManualPostingFormProps {
  /** What is queued already. */
  known: readonly JournalPosting[]
}

/** Queues the expense of one month as it was worked out elsewhere. */
export function ManualPostingForm({ known }: ManualPostingFormProps) {
  const { company, settings } = useEquity()
  const [thisYear = '', thisMonth = ''] = localToday().split('-')
  const [year, setYear] = useState(thisYear)
  const [month, setMonth] = useState(String(Number(thisMonth)))
  const [amount, setAmount] = useState('')
  const [currency, setCurrency] = useState(settings.currency)
  const months = Array.from({ length: 12 }, (_, i) => ({
    value: String(i + 1),
    label: new Date(2000, i).toLocaleDateString('en', { month: 'long' }),
  }))

  const queueManualSbcPosting = async () => {
    const period = { year: toNumber(year), month: Number(month) }
    if (period.year < 1900 || period.year > 2200) return { year: 'Enter a year such as 2027' }
    const value = toNumber(amount)
    const posting = sbcPosting(period, value, currency, { source: 'manual_ui' })
    if (!posting || value < 0) return { amount: 'Enter a positive amount' }
    await queueSbcPostings(company, [posting], known)
    setAmount('')
  }

  return (
    <Form onSubmit={queueManualSbcPosting}>
      <div className="flex items-start gap-3">
        <Field label="Month" className="w-36">
          <Select options={months} value={month} onValueChange={setMonth} />
        </Field>
        <Field label="Year" name="year" className="w-24">
          <NumericInput noFormat value={year} onChange={setYear} />
        </Field>
        <Field label="Amount" name="amount" className="w-44">
          {/* A minus sign that the field dropped would queue the opposite of what was meant. */}
          <NumericInput allowNegative currency={currency} value={amount} onChange={setAmount} />
        </Field>
        <Field label="Currency" className="w-48">
          <CurrencyPicker value={currency} onChange={setCurrency} />
        </Field>
        <Button type="submit" variant="outline" className="mt-6.5">
          Queue posting
        </Button>
      </div>
    </Form>
  )
}
