import { Square } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readHours } from '#lib/projects/hours.ts'
import type { useActiveTimer } from './activeTimer.ts'

interface StopTimerButtonProps {
  timer: ReturnType<typeof useActiveTimer>
  /** For where there is little room. */
  isSmall?: boolean
}

/** Logs the time at once; of a timer that was forgotten for more than a day it asks for the hours. */
export function StopTimerButton({ timer, isSmall }: StopTimerButtonProps) {
  const [busy, run] = useBusy()
  const [isAsking, setIsAsking] = useState(false)
  const [typed, setTyped] = useState('')
  const stop = () => {
    if (timer.elapsedSeconds > 24 * 3600) setIsAsking(true)
    else run(() => timer.stop())
  }
  return (
    <>
      {isSmall ? (
        <IconButton icon={Square} size="icon-sm" label="Stop" busy={busy} onClick={stop} />
      ) : (
        <Button size="sm" busy={busy} onClick={stop}>
          <Square aria-hidden className="fill-current" /> Stop
        </Button>
      )}
      {isAsking && (
        <FormDialog
          title="How long did you work?"
          description={`This timer has been running for ${Math.floor(timer.elapsedSeconds / 3600)} hours, so it was probably forgotten.`}
          submitLabel="Log these hours"
          size="sm"
          onSubmit={async () => {
            const hours = readHours(typed)
            if (!hours || hours > 24) return { hours: 'Enter up to 24 hours, such as 7:30' }
            await timer.stop(hours)
          }}
          onClose={() => setIsAsking(false)}
        >
          <Field label="Hours" name="hours">
            <Input value={typed} autoComplete="off" placeholder="7:30" onValueChange={setTyped} />
          </Field>
        </FormDialog>
      )}
    </>
  )
}
