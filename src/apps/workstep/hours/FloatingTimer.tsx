/*
 * Shows the running timer as a small floating bar that can be opened, stopped or cancelled.
 * Stopping goes through stopTimer, which may answer that the timer ran too long; then a dialog
 * asks for the real minutes and sends them through the same stop function. The time on display is
 * read from the clock each second and not counted up.
 */
import { Square, Timer, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { toast } from '#core/ui/toast.tsx'
import { formatElapsed } from '#lib/tasks/clock.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { cancelTimer, stopTimer, useTimer } from './timeEntries.ts'

/** The timer that runs, in the corner of every view. */
export function FloatingTimer() {
  const { userId, task } = useWorkstepApp()
  const timer = useTimer(userId)
  const [isWide, setWide] = useState(false)
  const [isAsking, setAsking] = useState(false)
  // Has to stand below the hooks, which must run in the same order on each render. Without a timer
  // the dialog isn't drawn either.
  if (!timer) return null
  // Called without minutes by the stop button, and with them by the dialog. A failure ends in the
  // toast, so the returned promise resolves either way.
  const stop = async (minutes?: number) => {
    try {
      // The answer 'too_long' is not an error: it opens the dialog, whose minutes come back
      // through this function.
      if ((await stopTimer(minutes)) === 'too_long') setAsking(true)
    } catch (error) {
      toast.error('Failed to save time entry', { description: (error as Error).message })
    }
  }
  return (
    <>
      <div
        className={cn(
          'fixed right-4 bottom-4 z-40 flex animate-rise items-center gap-1 rounded-full border bg-popover py-1 pr-1.5 pl-3 shadow-popover max-md:bottom-20',
          // Beside the open task, whose buttons stand in that corner.
          task && 'right-[27rem] max-lg:right-auto max-lg:left-4 max-md:hidden',
        )}
      >
        <button
          type="button"
          aria-expanded={isWide}
          aria-label={`Timer for ${timer.workstep_tasks?.title}`}
          onClick={() => setWide(!isWide)}
          className="flex items-center gap-2"
        >
          <span className="relative">
            <Timer aria-hidden className="size-4 text-primary" />
            <span className="absolute -top-0.5 -right-0.5 size-1.5 animate-pulse rounded-full bg-destructive" />
          </span>
          <Elapsed since={timer.started_at} />
          {isWide && <span className="max-w-56 truncate">{timer.workstep_tasks?.title}</span>}
        </button>
        <IconButton
          icon={Square}
          size="icon-sm"
          label="Stop timer"
          className="rounded-full"
          onClick={() => stop()}
        />
        <IconButton
          icon={X}
          size="icon-sm"
          label="Cancel timer"
          className="rounded-full text-muted-foreground"
          onClick={cancelTimer}
        />
      </div>
      {isAsking && <ForgottenTimer onRecord={stop} onClose={() => setAsking(false)} />}
    </>
  )
}

/** Measured from the start, so that a sleeping window doesn't count wrong. */
function Elapsed({ since }: { since: string }) {
  // Whole seconds, rounded down: 90.7 seconds read as 90. A start that lies ahead of this device's
  // clock gives 0 and not a negative time.
  const read = () => Math.max(0, Math.floor((Date.now() - new Date(since).getTime()) / 1000))
  const [seconds, setSeconds] = useState(read)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads the clock
  useEffect(() => {
    // Reads at once when since changes; otherwise the old timer's time would stay for up to a
    // second.
    setSeconds(read())
    const timer = setInterval(() => setSeconds(read()), 1000)
    // Ends the old interval before a new one starts and when the display goes away, so that just
    // one runs.
    return () => clearInterval(timer)
  }, [since])
  return <span className="font-mono tabular-nums">{formatElapsed(seconds)}</span>
}

interface ForgottenTimerProps {
  onRecord: (minutes: number) => Promise<void>
  onClose: () => void
}

function ForgottenTimer({ onRecord, onClose }: ForgottenTimerProps) {
  // Kept as text, as the field edits text, and turned into a number for the check and on submit.
  const [minutes, setMinutes] = useState('60')
  // Accepts 1 to 1440 minutes, the length of a day. An empty field counts as 0 and text that is no
  // number as NaN, so neither can be sent. Fractions pass and are rounded: 1.5 is recorded as 2.
  return (
    <FormDialog
      title="How long was it really?"
      description="This timer ran for more than a day."
      size="sm"
      submitLabel="Record"
      canSubmit={Number(minutes) >= 1 && Number(minutes) <= 1440}
      onSubmit={() => onRecord(Math.round(Number(minutes)))}
      onClose={onClose}
    >
      <Field label="Minutes">
        <NumericInput value={minutes} onChange={setMinutes} />
      </Field>
    </FormDialog>
  )
}
