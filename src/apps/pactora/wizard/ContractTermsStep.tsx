/*
 * Fields for the money, dates and legal terms of a contract, which write each change straight to
 * the caller's form through update. The days hang together: a new end or a new notice period works
 * out the last day for notice again, while a day chosen by hand leaves the period as it is. Beside
 * the form, one term is held as the basis for that day when the end moves. It is read at mounting
 * and renewed by changes to the two notice fields, not by changes to the end.
 */
import { useState } from 'react'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { Day } from '#lib/day.ts'
import { nextNotice } from '../renewals/nextNotice.ts'
import { type ContractForm, termOf, type UpdateForm } from './contractForm.ts'
import { StepHeading } from './StepHeading.tsx'

interface ContractTermsStepProps {
  data: ContractForm
  update: UpdateForm
}

export function ContractTermsStep({ data, update }: ContractTermsStepProps) {
  // While an end is typed, it says other days for a moment.
  const [term, setTerm] = useState(() => termOf(data))
  // Writes day and period to the form and takes both as the new basis. The term is built from the
  // new values laid over data, because data is still that of the last render and does not show the
  // two updates yet. Without a second argument the period stays as typed. A null day is stored as
  // an empty string, which termOf turns back into null.
  const changeNotice = (day: Day | null, periodDays = data.notice_period_days) => {
    const renewal_notice_date = day ?? ''
    update('renewal_notice_date', renewal_notice_date)
    update('notice_period_days', periodDays)
    setTerm(termOf({ ...data, renewal_notice_date, notice_period_days: periodDays }))
  }
  return (
    <>
      <StepHeading title="Key Terms" hint="Set the financial terms, dates, and legal details." />
      <div className="grid grid-cols-2 gap-4 max-sm:*:col-span-2">
        <Field label="Contract Value">
          <NumericInput
            value={data.value}
            currency={data.currency}
            placeholder="0.00"
            onChange={(value) => update('value', value)}
          />
        </Field>
        <Field label="Currency">
          <CurrencyPicker
            value={data.currency}
            onChange={(currency) => update('currency', currency)}
          />
        </Field>
        <Field label="Effective Date" name="effective_date">
          <DatePicker
            value={data.effective_date || null}
            onValueChange={(day) => update('effective_date', day ?? '')}
          />
        </Field>
        <Field label="Expiration Date" name="expiration_date">
          <DatePicker
            value={data.expiration_date || null}
            onValueChange={(day) => {
              // Worked out from the held term and not from data, so a half-typed end that has
              // already reached the form does not become the basis for the next one. For the same
              // reason the term is not renewed here.
              update('renewal_notice_date', nextNotice(term, day) ?? '')
              update('expiration_date', day ?? '')
            }}
          />
        </Field>
        <Field
          label="Notice Period"
          name="notice_period_days"
          help="So many days before it ends somebody has to say that it shall not go on."
        >
          <NumericInput
            value={data.notice_period_days}
            suffix="days"
            onChange={(days) => {
              // Turns the typed text into a number: '30' becomes 30, an empty field null, and
              // '5000' is cut to 3650.
              const { expiration_date, notice_period_days } = termOf({
                ...data,
                notice_period_days: days,
              })
              // Without a notice day, nextNotice has just the end and the new period to go by, so
              // a day chosen by hand earlier is replaced.
              const period = { expiration_date, notice_period_days, renewal_notice_date: null }
              // The form gets the text as typed, not the capped number, so that mistakesIn can
              // still see a period that is too long.
              changeNotice(nextNotice(period, expiration_date), days)
            }}
          />
        </Field>
        <Field
          label="Last Day for Notice"
          name="renewal_notice_date"
          help="Where the period is agreed on in months, choose the day itself."
        >
          <DatePicker
            value={data.renewal_notice_date || null}
            onValueChange={(day) => changeNotice(day)}
          />
        </Field>
        <div className="col-span-2">
          <Switch
            label="Auto-Renew"
            description="Automatically renew when contract expires"
            checked={data.auto_renew}
            onCheckedChange={(renews) => update('auto_renew', renews)}
          />
        </div>
        {data.auto_renew && (
          <Field label="Renewal Terms" className="col-span-2">
            <Input
              value={data.renewal_terms}
              placeholder="e.g., 12-month renewal"
              onValueChange={(terms) => update('renewal_terms', terms)}
            />
          </Field>
        )}
        <Field label="Jurisdiction">
          <Input
            value={data.jurisdiction}
            placeholder="e.g., State of Delaware"
            onValueChange={(jurisdiction) => update('jurisdiction', jurisdiction)}
          />
        </Field>
        <Field label="Governing Law">
          <Input
            value={data.governing_law}
            placeholder="e.g., Laws of Delaware"
            onValueChange={(law) => update('governing_law', law)}
          />
        </Field>
      </div>
    </>
  )
}
