import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { exactSum, numberText, typedNumber } from '#lib/number.ts'
import { employeeDeductions, employerShares } from '#lib/payroll/computePayrollDeductions.ts'
import {
  findPayrollCountry,
  payrollCountries,
  payrollCountryCodes,
} from '#lib/payroll/countries.ts'
import { deductionLabels, employerLabels } from '#lib/payroll/payslip.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useHomeCountry } from '../people/employees.ts'
import { type Filing, filings, forms, paySums } from './filings.ts'

const countries = payrollCountryCodes.map((value) => ({
  value,
  label: payrollCountries[value].name,
}))
const labels = { ...deductionLabels, ...employerLabels }
const other = ''

/** What is reported to an authority, with what the pay runs of its period say. */
export function FilingDialog({ filing, onClose }: { filing?: Filing; onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const home = useHomeCountry() ?? 'US'
  const [country, setCountry] = useState(findPayrollCountry(filing?.country) ?? home)
  const known = forms[country].filings
  const [form, setForm] = useState(filing?.form_name ?? known[0]!)
  const [start, setStart] = useState(filing?.period_start ?? null)
  const [end, setEnd] = useState(filing?.period_end ?? null)
  const [due, setDue] = useState(filing?.due_date ?? null)
  const [amount, setAmount] = useState(numberText(filing?.amount))
  const [notes, setNotes] = useState(filing?.notes ?? '')
  const sums = useQuery(paySums(companyId, country, start, end)).data ?? []
  const currency = payrollCountries[country].currency
  const figures = [...employeeDeductions, ...employerShares]
    .map((key) => ({ key, amount: exactSum(sums.map((sum) => sum[key])) }))
    .filter((figure) => figure.amount > 0)
  const choices = [
    ...figures.map((figure) => ({ label: labels[figure.key], amount: figure.amount })),
    ...(figures.length > 1
      ? [{ label: 'Together', amount: exactSum(figures.map((figure) => figure.amount)) }]
      : []),
  ]

  const save = async () => {
    if (!form.trim()) return { form: 'Name the form.' }
    if (!end) return { end: 'Enter the last day of its period.' }
    await filings.save(filing, {
      company_id: companyId!,
      country,
      form_name: form.trim(),
      period_start: start,
      period_end: end,
      due_date: due,
      amount: typedNumber(amount),
      notes: notes.trim() || null,
    })
  }
  return (
    <FormDialog
      title={filing ? 'Edit filing' : 'Add filing'}
      submitLabel={filing ? 'Save' : 'Add filing'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Country">
        <Select
          options={countries}
          value={country}
          onValueChange={(value) => {
            setCountry(value)
            if (known.includes(form)) setForm(forms[value].filings[0]!)
          }}
        />
      </Field>
      <Field label="Form">
        <Select
          options={[
            ...known.map((value) => ({ value, label: value })),
            { value: other, label: 'Another form' },
          ]}
          value={known.includes(form) ? form : other}
          onValueChange={setForm}
        />
      </Field>
      {!known.includes(form) && (
        <Field label="Name of the form" name="form" className="col-span-2">
          <Input value={form} onValueChange={setForm} />
        </Field>
      )}
      <Field label="Period from" optional>
        <DatePicker value={start} onValueChange={setStart} />
      </Field>
      <Field label="Until" name="end">
        <DatePicker value={end} min={start ?? undefined} onValueChange={setEnd} />
      </Field>
      <Field label="Due on" optional>
        <DatePicker value={due} onValueChange={setDue} />
      </Field>
      <Field label="Amount" optional>
        <NumericInput currency={currency} suffix={currency} value={amount} onChange={setAmount} />
      </Field>
      {figures.length > 0 && (
        <div className="col-span-2 rounded-lg border">
          <p className="border-b px-3 py-2 text-muted-foreground text-xs">
            From the pay runs that were paid in this period. Press one to take it as the amount.
          </p>
          <ul className="divide-y">
            {choices.map((choice) => (
              <li key={choice.label}>
                <button
                  type="button"
                  className="flex w-full justify-between px-3 py-1.5 hover:bg-muted"
                  onClick={() => setAmount(String(choice.amount))}
                >
                  <span>{choice.label}</span>
                  <span className="tabular-nums">{money(choice.amount, currency)}</span>
                </button>
              </li>
            ))}
          </ul>
        </div>
      )}
      <Field label="Note" optional className="col-span-2">
        <Input value={notes} onValueChange={setNotes} />
      </Field>
    </FormDialog>
  )
}
