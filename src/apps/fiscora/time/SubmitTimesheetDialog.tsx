import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import type { Day } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { timeEntriesOf } from './timeEntries.ts'
import { useTimesheetApprovals } from './timesheets.ts'

interface SubmitTimesheetDialogProps {
  from: Day
  to: Day
  onClose: () => void
}

export function SubmitTimesheetDialog({ onClose, ...week }: SubmitTimesheetDialogProps) {
  const { companyId } = useCompanyContext()
  const { figure } = useFinanceFormats()
  const { user } = useAuth()
  const { submitTimesheet } = useTimesheetApprovals()
  const [from, setFrom] = useState<Day | null>(week.from)
  const [to, setTo] = useState<Day | null>(week.to)
  const [notes, setNotes] = useState('')
  const { data } = useQuery({
    ...timeEntriesOf(companyId, { from: from ?? '', to: to ?? '', userId: user?.id ?? '' }),
    enabled: Boolean(from && to && user),
  })
  const open = (data ?? []).filter(
    ({ approval_status, timer_started_at }) =>
      approval_status === 'unsubmitted' && !timer_started_at,
  )
  const submit = async () => {
    if (!from) return { period_start: 'Choose the first day' }
    if (!to || to < from) return { period_end: 'Choose a day on or after the first' }
    await submitTimesheet({ period_start: from, period_end: to, notes: notes.trim() })
  }
  return (
    <FormDialog
      title="Submit timesheet"
      description="Your hours go to an approver. Until they are decided about, you can't change them."
      submitLabel="Submit"
      canSubmit={open.length > 0}
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="From" name="period_start">
        <DatePicker value={from} onValueChange={setFrom} />
      </Field>
      <Field label="To" name="period_end">
        <DatePicker value={to} onValueChange={setTo} />
      </Field>
      <p className="col-span-2">
        {open.length > 0 ? (
          <>
            <span className="font-semibold tabular-nums">
              {figure(exactSum(open.map(({ hours }) => hours)))} hours
            </span>{' '}
            <span className="text-muted-foreground">will be submitted.</span>
          </>
        ) : (
          <span className="text-muted-foreground">
            {data ? 'No unsubmitted time entries in this period' : ' '}
          </span>
        )}
      </p>
      <Field label="Notes" optional className="col-span-2">
        <Textarea
          value={notes}
          maxLength={2000}
          onChange={({ target }) => setNotes(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
