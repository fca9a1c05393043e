import { X } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { accounts } from '../accounts/accounts.ts'
import { useInvoicingDefaults } from './invoicing.ts'

const terms = [
  { value: '0', label: 'Due on receipt' },
  ...[7, 14, 30, 45, 60, 90].map((days) => ({ value: String(days), label: `Net ${days}` })),
]
const bases = [
  { value: 'percent', label: '% of outstanding' },
  { value: 'flat', label: 'Flat amount per period' },
]

/** What a new invoice starts with, and what follows when it isn't paid. */
export function InvoicingDefaults() {
  const { values, edit, discard, save, canSave, isDirty } = useInvoicingDefaults()
  const { companyId } = useCompanyContext()
  const { currency } = useFinanceFormats()
  const chart = accounts.useList(companyId).rows
  const accountChoice = (type: string) => [
    { value: '', text: 'None' },
    ...chart
      .filter((each) => each.is_active && each.account_type === type)
      .map(({ id, code, name }) => ({ value: id, text: [code, name].filter(Boolean).join(' ') })),
  ]
  return (
    <>
      <SettingList>
        <Field
          label="Payment terms"
          help="Of invoices for customers without terms of their own."
          layout="row"
        >
          <Select
            className="w-52"
            value={String(values.payment_terms_days)}
            options={terms}
            onValueChange={(days) => edit({ payment_terms_days: Number(days) })}
          />
        </Field>
        <Field
          label="Default tax rate"
          help="The rate of this percentage; at 0 the default one of Tax."
          layout="row"
        >
          <NumericInput
            className="w-52"
            value={String(values.default_tax_rate)}
            step="0.01"
            suffix="%"
            onChange={(rate) => edit({ default_tax_rate: toNumber(rate) })}
          />
        </Field>
        <Field label="Default income account" layout="row">
          <Combobox
            className="w-52"
            value={values.default_income_account}
            options={accountChoice('revenue')}
            onValueChange={(id) => edit({ default_income_account: id })}
          />
        </Field>
        <Field label="Default expense account" layout="row">
          <Combobox
            className="w-52"
            value={values.default_expense_account}
            options={accountChoice('expense')}
            onValueChange={(id) => edit({ default_expense_account: id })}
          />
        </Field>
        <Field label="Late fees" help="Noted here; nothing charges them." layout="row">
          <Switch
            checked={values.late_fee_enabled}
            onCheckedChange={(late_fee_enabled) => edit({ late_fee_enabled })}
          />
        </Field>
        {values.late_fee_enabled && (
          <Field label="Fee" help="After so many days of grace." layout="row">
            <div className="flex gap-2">
              <NumericInput
                aria-label="Fee"
                className="w-24"
                value={String(values.late_fee_value)}
                step="0.01"
                {...(values.late_fee_basis === 'flat' && { currency })}
                onChange={(fee) => edit({ late_fee_value: toNumber(fee) })}
              />
              <Select
                aria-label="Basis"
                className="w-52"
                value={values.late_fee_basis}
                options={bases}
                onValueChange={(late_fee_basis) => edit({ late_fee_basis })}
              />
              <NumericInput
                aria-label="Days of grace"
                className="w-24"
                value={String(values.late_fee_grace_days)}
                suffix="days"
                onChange={(days) => edit({ late_fee_grace_days: toNumber(days) })}
              />
            </div>
          </Field>
        )}
        <Field label="Attach the PDF when an invoice is sent" layout="row">
          <Switch
            checked={values.auto_attach_pdf}
            onCheckedChange={(auto_attach_pdf) => edit({ auto_attach_pdf })}
          />
        </Field>
        <Field label="Payment reminders" layout="row">
          <Switch
            checked={values.reminders_enabled}
            onCheckedChange={(reminders_enabled) => edit({ reminders_enabled })}
          />
        </Field>
        {values.reminders_enabled && (
          <ReminderDays
            days={values.reminder_days}
            onChange={(reminder_days) => edit({ reminder_days })}
          />
        )}
      </SettingList>
      {canSave && (
        <div className="mt-3 flex justify-end gap-2">
          {isDirty && (
            <Button variant="ghost" size="sm" onClick={discard}>
              Discard
            </Button>
          )}
          <Button size="sm" disabled={!isDirty} onClick={save}>
            Save
          </Button>
        </div>
      )}
    </>
  )
}

const dayWords = (day: number) => (day < 0 ? 'before due' : day > 0 ? 'after due' : 'on due')

interface ReminderDaysProps {
  days: readonly number[]
  onChange: (days: number[]) => void
}

function ReminderDays({ days, onChange }: ReminderDaysProps) {
  const [typed, setTyped] = useState('')
  const add = () => {
    const day = Number.parseInt(typed, 10)
    if (!Number.isNaN(day) && !days.includes(day)) onChange([...days, day])
    setTyped('')
  }
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap gap-2">
        {days.length === 0 && (
          <span className="text-muted-foreground">No reminders scheduled.</span>
        )}
        {days
          .toSorted((a, b) => a - b)
          .map((day) => (
            <button
              key={day}
              type="button"
              title="Click to remove"
              onClick={() => onChange(days.filter((each) => each !== day))}
              className="flex h-7 items-center gap-1.5 rounded-full border pr-2 pl-3 text-xs hover:bg-accent"
            >
              <span className="font-medium tabular-nums">
                {day > 0 ? '+' : ''}
                {day}d
              </span>
              <span className="text-muted-foreground">{dayWords(day)}</span>
              <X aria-hidden className="size-3 text-muted-foreground" />
            </button>
          ))}
      </div>
      <div className="flex items-center gap-2">
        <Input
          type="number"
          aria-label="Reminder day"
          placeholder="e.g. -3, 0, 7"
          className="w-36"
          value={typed}
          onValueChange={setTyped}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return
            event.preventDefault()
            add()
          }}
        />
        <Button variant="outline" size="sm" onClick={add}>
          Add
        </Button>
        <span className="text-muted-foreground text-xs">
          Negative = before due • 0 = on due • Positive = after due
        </span>
      </div>
    </div>
  )
}
