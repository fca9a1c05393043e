import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { addMonths, type Day } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { todayIsoDate } from '../frame/format/useRegionFormatters.ts'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { useValuations } from '../records/valuations.ts'

/** Records what an appraiser said a share is worth. The latest one counts. */
export function ValuationDialog({ onClose }: { onClose: () => void }) {
  const { companyId, format } = useEquity()
  const { addValuation } = useValuations(companyId)
  const [value, setValue] = useState('')
  const [date, setDate] = useState<Day>(todayIsoDate())
  const [expiry, setExpiry] = useState<Day | null>()
  const [firm, setFirm] = useState('')
  // A valuation protects the price of options for twelve months at most.
  const expiryDate = expiry === undefined ? addMonths(date, 12) : expiry

  const save = async () => {
    if (!(toNumber(value) > 0)) return { fmv: 'What is one share worth?' }
    if (expiryDate && expiryDate <= date) return { expiry: 'It expires after the valuation date.' }
    await addValuation({
      company_id: companyId,
      valuation_date: date,
      fmv_per_share: toNumber(value),
      expiry_date: expiryDate,
      valuation_firm: firm.trim() || null,
    })
  }

  return (
    <FormDialog
      title={`Record a ${format.profile.valuationLabel}`}
      submitLabel="Record valuation"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Value per share" name="fmv">
        <MoneyInput required value={value} onChange={setValue} />
      </Field>
      <Field label="Appraiser" optional>
        <Input value={firm} onValueChange={setFirm} />
      </Field>
      <Field label="Valuation date" name="date">
        <DatePicker
          required
          max={todayIsoDate()}
          value={date}
          onValueChange={(day) => setDate(day ?? todayIsoDate())}
        />
      </Field>
      <Field label="Expires" name="expiry" optional>
        <DatePicker value={expiryDate} onValueChange={setExpiry} />
      </Field>
    </FormDialog>
  )
}
