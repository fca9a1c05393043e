import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { bookedDigits } from '#lib/currency.ts'
import type { Json } from '#lib/database.generated.ts'
import { type Day, localToday } from '#lib/day.ts'
import { frequencies } from '#lib/ledger/schedules.ts'
import { numberText, toNumber, typedNumber } from '#lib/number.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { validateRecurringSchedule } from '#lib/trade/recurringSchedule.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyRate } from '../../currencies/useCompanyRate.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ContactPicker } from '../../trade/ContactPicker.tsx'
import { taxRates } from '../../trade/choices.ts'
import type { DocumentLine } from '../../trade/documents.ts'
import {
  emptyLine,
  linesToSave,
  priceEditorLine,
  toEditorLine,
  withEmptyLine,
} from '../../trade/editorLines.ts'
import { LineEditor } from '../../trade/LineEditor.tsx'
import { type RecurringSchedule, recurringInvoices } from './recurringInvoices.ts'

const units = Object.entries(frequencies).map(([value, [unit]]) => ({
  value,
  label: capitalize(`${unit}s`),
}))

interface RecurringInvoiceDialogProps {
  schedule?: RecurringSchedule
  onClose: () => void
}

export function RecurringInvoiceDialog({ schedule, onClose }: RecurringInvoiceDialogProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canPost = useMay('sales.post')
  const { rows: rates } = taxRates.useList(companyId)
  const template = readObject(schedule?.template_data)
  const [currency, setCurrency] = useState(readText(template.currency, '') || formats.currency)
  const companyRate = useCompanyRate(currency, localToday())
  const rate = currency === formats.currency ? 1 : companyRate
  const [values, setValues] = useState({
    name: schedule?.name ?? '',
    contact_id: schedule?.contact_id ?? null,
    frequency: schedule?.frequency ?? 'monthly',
    interval_count: numberText(schedule?.interval_count ?? 1),
    next_date: (schedule?.next_date ?? localToday()) as Day | null,
    end_date: (schedule?.end_date ?? null) as Day | null,
    end_after_count: numberText(schedule?.end_after_count),
    auto_send: schedule?.auto_send ?? false,
    notes: schedule?.notes ?? '',
  })
  const [lines, setLines] = useState(() => {
    const stored = readList(template.lines) as DocumentLine<'invoice'>[]
    return stored.length > 0
      ? withEmptyLine(stored.map((line) => ({ ...toEditorLine(line), key: crypto.randomUUID() })))
      : [emptyLine()]
  })
  const set = (changes: Partial<typeof values>) => setValues((now) => ({ ...now, ...changes }))

  const save = async () => {
    const digits = bookedDigits(currency)
    const saved = linesToSave(lines).map(({ id: _, ...line }) => line)
    const priced = lines
      .filter((line) => toNumber(line.unit_price) !== 0)
      .map((line) => priceEditorLine(line, rates, digits, formats.rounding))
    const row = {
      ...values,
      name: values.name.trim(),
      notes: values.notes.trim() || null,
      next_date: values.next_date ?? '',
      interval_count: toNumber(values.interval_count),
      end_after_count: typedNumber(values.end_after_count),
      template_data: {
        currency,
        lines: saved.map((line, at) => ({ ...line, ...priced[at] })),
      } as unknown as Json,
    }
    const mistakes = validateRecurringSchedule(row)
    if (lines.some(({ listed, unit_price }) => listed && !unit_price)) {
      mistakes.push(`Enter the prices in ${currency}: the company has no exchange rate for it`)
    }
    if (mistakes.length > 0) throw new Error(mistakes.join('; '))
    await recurringInvoices.save(schedule, { company_id: companyId!, ...row })
  }
  return (
    <FormDialog
      title={schedule ? `Edit ${schedule.name}` : 'New recurring invoice'}
      submitLabel="Save"
      size="lg"
      onSubmit={save}
      onClose={onClose}
      className="grid-cols-4"
    >
      <Field label="Name" className="col-span-2">
        <Input
          value={values.name}
          placeholder="e.g. Monthly retainer"
          onValueChange={(name) => set({ name })}
        />
      </Field>
      <Field label="Customer" className="col-span-2">
        <ContactPicker
          kind="customer"
          value={values.contact_id}
          onValueChange={(contact) => {
            set({ contact_id: contact?.id ?? null })
            if (contact?.currency) setCurrency(contact.currency)
          }}
        />
      </Field>
      <Field label="First invoice">
        <DatePicker value={values.next_date} onValueChange={(next_date) => set({ next_date })} />
      </Field>
      <Field label="Again every">
        <div className="flex gap-2">
          <NumericInput
            aria-label="Interval"
            className="w-14"
            value={values.interval_count}
            step="1"
            onChange={(interval_count) => set({ interval_count })}
          />
          <Select
            aria-label="Unit"
            className="flex-1"
            value={values.frequency}
            options={units}
            onValueChange={(frequency) => set({ frequency })}
          />
        </div>
      </Field>
      <Field label="Last day" optional>
        <DatePicker value={values.end_date} onValueChange={(end_date) => set({ end_date })} />
      </Field>
      <Field label="How many" optional>
        <NumericInput
          value={values.end_after_count}
          step="1"
          onChange={(end_after_count) => set({ end_after_count })}
        />
      </Field>
      <div className="col-span-4">
        <LineEditor
          lines={lines}
          onChange={setLines}
          currency={currency}
          rate={rate}
          side="sales"
          contactId={values.contact_id}
        />
      </div>
      <div className="col-span-2">
        <Checkbox
          label="Send each one at once"
          description={
            canPost
              ? 'It is booked and mailed to the customer with its PDF. Otherwise it waits as a draft.'
              : 'Your role may not post, so each one waits as a draft.'
          }
          disabled={!canPost}
          checked={values.auto_send}
          onCheckedChange={(auto_send) => set({ auto_send })}
        />
      </div>
      <Field label="Notes on the invoice" optional className="col-span-2">
        <Textarea value={values.notes} onChange={({ target }) => set({ notes: target.value })} />
      </Field>
    </FormDialog>
  )
}
