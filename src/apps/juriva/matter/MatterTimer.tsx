/*
 * Shows the running timer with its stop button, or else a button that starts one for this matter.
 * With a known hourly rate the start is immediate; without one, RateDialog asks first and passes
 * the answer to the same start function. Either way the matter's project is opened before the
 * timer begins.
 */
import { Play } from 'lucide-react'
import { useState } from 'react'
import { StopTimerButton, useActiveTimer } from '#apps/fiscora/public.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { toNumber } from '#lib/number.ts'
import { writeClock } from '#lib/projects/hours.ts'
import { type Books, openProject, rateIn } from '../records/hours.ts'
import type { Matter } from '../records/matters.ts'

interface MatterTimerProps {
  matter: Matter
  books: Books | null | undefined
}

/** Starts counting for this matter, or shows and stops the timer that runs already. */
export function MatterTimer({ matter, books }: MatterTimerProps) {
  const timer = useActiveTimer()
  const [busy, run] = useBusy()
  const [isAsking, setAsking] = useState(false)
  const rate = rateIn(books, matter.id)
  // The timer counts on a project, not on a matter, so openProject must deliver the id before
  // timer.start can be called.
  const start = async (price: number) => {
    await timer.start({ project_id: await openProject(matter.id), rate: price })
  }
  // Draws nothing until both are known: a start button shown too early could appear beside a timer
  // that already runs, and the rate and currency come from the books.
  if (timer.isLoading || !books) return null
  // The project's name is shown only if the timer belongs to something other than this matter. For
  // its own project the expression is false, which React leaves blank.
  if (timer.active) {
    return (
      <span className="flex items-center gap-2">
        <span className="max-w-60 truncate text-muted-foreground text-xs">
          {timer.active.project_id !== matter.project_id && timer.active.ledgra_projects?.name}
        </span>
        <span className="tabular-nums">{writeClock(timer.elapsedSeconds, true)}</span>
        <StopTimerButton timer={timer} />
      </span>
    )
  }
  return (
    <>
      <Button
        variant="outline"
        size="sm"
        busy={busy}
        onClick={() => (rate ? run(() => start(rate)) : setAsking(true))}
      >
        <Play aria-hidden /> Start timer
      </Button>
      {isAsking && (
        <RateDialog currency={books.currency} onRate={start} onClose={() => setAsking(false)} />
      )}
    </>
  )
}

interface RateDialogProps {
  currency: string
  onRate: (rate: number) => Promise<void>
  onClose: () => void
}

/** For somebody's first hours: without a rate they would be billed for nothing. */
function RateDialog({ currency, onRate, onClose }: RateDialogProps) {
  const [rate, setRate] = useState('')
  const start = async () => {
    // Tests the text, not the number: '0' is a non-empty string and passes, while '' puts the
    // message at the rate field and starts nothing.
    if (!rate) return { rate: 'Enter what an hour costs, or 0 for work without pay.' }
    await onRate(toNumber(rate))
  }
  return (
    <FormDialog
      title="What does an hour of yours cost?"
      size="sm"
      submitLabel="Start timer"
      onSubmit={start}
      onClose={onClose}
    >
      <Field label="Hourly rate" name="rate" help="The next hours begin with it.">
        <NumericInput value={rate} step="0.01" prefix={currency} onChange={setRate} />
      </Field>
    </FormDialog>
  )
}
