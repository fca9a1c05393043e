import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, utcToday } from '#lib/day.ts'
import { type FormLine, validateJournalEntry } from '#lib/ledger/journal.ts'
import { comingRuns, frequencies } from '#lib/ledger/schedules.ts'
import { clamp, numberText, toNumber } from '#lib/number.ts'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { EntryLines, emptyLine, isBlank } from '../ledger/journal/EntryLines.tsx'
import { type RecurringJournal, useRecurringJournals } from './recurringJournals.ts'
import { toFormLines, toStoredLines } from './storedLines.ts'

const units = Object.entries(frequencies).map(([value, [unit]]) => ({
  value,
  label: capitalize(`${unit}s`),
}))

/** More than this isn't counted out before it is booked. */
const mostCounted = 1000

interface ScheduleDialogProps {
  schedule?: RecurringJournal
  onClose: () => void
}

export function ScheduleDialog({ schedule, onClose }: ScheduleDialogProps) {
  const { upsert } = useRecurringJournals()
  const { currency, day } = useFinanceFormats()
  const canPost = useMay('accounting.post')
  const today = utcToday()
  const [values, setValues] = useState({
    name: schedule?.name ?? '',
    description: schedule?.description ?? '',
    frequency: schedule?.frequency ?? 'monthly',
    interval_count: numberText(schedule?.interval_count ?? 1),
    next_run_date: (schedule?.next_run_date ?? today) as Day | null,
    end_date: schedule?.end_date ?? null,
    end_after_count: numberText(schedule?.end_after_count),
    auto_post: schedule?.auto_post ?? canPost,
    is_active: schedule?.is_active ?? true,
  })
  const [lines, setLines] = useState<FormLine[]>(() =>
    schedule ? toFormLines(schedule.lines) : [emptyLine(), emptyLine()],
  )
  const set = (changes: Partial<typeof values>) => setValues((now) => ({ ...now, ...changes }))
  const interval_count = clamp(Math.round(toNumber(values.interval_count)) || 1, 1, 1000)
  const end_after_count = Math.round(toNumber(values.end_after_count)) || null

  const isMoved = values.next_run_date !== schedule?.next_run_date
  const coming = values.next_run_date
    ? comingRuns(
        {
          ...values,
          next_run_date: values.next_run_date,
          interval_count,
          end_after_count,
          generated_count: schedule?.generated_count ?? 0,
          anchor_day:
            schedule && !isMoved ? schedule.anchor_day : Number(values.next_run_date.slice(8)),
        },
        mostCounted,
      )
    : []
  const due = values.is_active ? coming.filter((date) => date <= today).length : 0

  const save = async () => {
    const { next_run_date } = values
    if (!values.name.trim()) return { name: 'Give the schedule a name.' }
    if (!next_run_date) return { next_run_date: 'Choose a date.' }
    const filled = lines.filter((line) => !isBlank(line))
    const [issue] = validateJournalEntry(filled, currency)
    if (issue) throw new Error(issue.message)
    await upsert({
      id: schedule?.id,
      ...values,
      name: values.name.trim(),
      description: values.description.trim() || null,
      next_run_date,
      interval_count,
      end_after_count,
      lines: toStoredLines(filled),
    })
  }

  return (
    <FormDialog
      title={schedule ? 'Edit schedule' : 'New schedule'}
      submitLabel="Save"
      size="lg"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input
          value={values.name}
          placeholder="e.g. Office rent"
          onValueChange={(name) => set({ name })}
        />
      </Field>
      <Field label="Description of its entries" optional>
        <Input
          value={values.description}
          placeholder={values.name}
          onValueChange={(description) => set({ description })}
        />
      </Field>
      <Field label="Next entry" name="next_run_date">
        <DatePicker
          value={values.next_run_date}
          onValueChange={(next_run_date) => set({ next_run_date })}
        />
      </Field>
      <Field label="Again every">
        <div className="flex gap-2">
          <NumericInput
            aria-label="Interval"
            className="w-20"
            value={values.interval_count}
            step="1"
            onChange={(count) => set({ interval_count: count })}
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
      <Field label="Number of entries" optional>
        <NumericInput
          value={values.end_after_count}
          step="1"
          onChange={(count) => set({ end_after_count: count })}
        />
      </Field>
      <EntryLines
        lines={lines}
        setLines={setLines}
        currency={currency}
        className="col-span-2 min-h-fit"
      />
      <Checkbox
        label="Post by itself"
        description={
          canPost
            ? 'Otherwise each entry waits as a draft.'
            : 'Your role may not post, so each entry waits as a draft.'
        }
        disabled={!canPost}
        checked={values.auto_post}
        onCheckedChange={(auto_post) => set({ auto_post })}
      />
      <Checkbox
        label="Active"
        description="Books on its days, also while nobody has this open."
        checked={values.is_active}
        onCheckedChange={(is_active) => set({ is_active })}
      />
      {coming.length > 0 && (
        <Notice tone={due > 1 ? 'warning' : 'info'} className="col-span-2">
          {due > 1
            ? `${due === mostCounted ? 'More than 1,000' : due} entries are due already, from ${day(coming[0]!)} on. They are booked at once.`
            : `Books on ${coming.slice(0, 4).map(day).join(', ')}${coming.length > 4 ? ' …' : '.'}`}
        </Notice>
      )}
    </FormDialog>
  )
}
