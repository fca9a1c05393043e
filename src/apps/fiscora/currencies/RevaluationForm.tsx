import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { previousMonth } from '#lib/ledger/previousMonth.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { computeUnrealizedFx, useOlderOpen } from './revaluations.ts'

interface RevaluationFormProps {
  onCreated: (id: string) => void
  onClose: () => void
}

export function RevaluationForm({ onCreated, onClose }: RevaluationFormProps) {
  const { companyId } = useCompanyContext()
  const { currency, day } = useFinanceFormats()
  const [start, setStart] = useState<Day | null>(() => previousMonth(localToday()).period_start)
  const [end, setEnd] = useState<Day | null>(() => previousMonth(localToday()).period_end)
  const oldest = useOlderOpen(currency, start)
  const submit = async () => {
    if (!start) return { start: 'Choose a date.' }
    if (!end) return { end: 'Choose a date.' }
    if (end < start) return { end: 'The period ends before it starts.' }
    onCreated(await computeUnrealizedFx(companyId, { period_start: start, period_end: end }))
  }
  return (
    <FormDialog
      title="Revalue open balances"
      submitLabel="Compute & queue"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Period start" name="start">
        <DatePicker value={start} onValueChange={setStart} />
      </Field>
      <Field label="Period end" name="end">
        <DatePicker value={end} onValueChange={setEnd} />
      </Field>
      <Notice className="col-span-2">
        Computes unrealized G/L by repricing open foreign-currency invoices to the latest rate ≤
        period end. Bills issued in the period and bank accounts count too.
      </Notice>
      {oldest && (
        <Notice
          tone="warning"
          className="col-span-2"
          actions={
            <Button variant="outline" size="sm" onClick={() => setStart(oldest)}>
              Include them
            </Button>
          }
        >
          There are open invoices or bills from before this period, the oldest of {day(oldest)}.
        </Notice>
      )}
    </FormDialog>
  )
}
