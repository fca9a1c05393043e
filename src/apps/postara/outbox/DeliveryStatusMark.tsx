/*
 * Draws a send's status as a small icon, with the same translated label as tooltip and as name for
 * screen readers.
 */
import { Check, CircleAlert, CircleHelp, Clock, Send, Undo2 } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'

const marks = {
  queued: [Clock, 'text-muted-foreground'],
  sending: [Send, 'text-primary motion-safe:animate-pulse'],
  sent: [Check, 'text-success'],
  failed: [CircleAlert, 'text-destructive'],
  uncertain: [CircleHelp, 'text-warning'],
  cancelled: [Undo2, 'text-muted-foreground'],
} as const

/** How far a letter has come. */
export function DeliveryStatusMark({ status }: { status: string }) {
  const { t } = useMailLocale()
  // A status without an entry, say "paused", falls back to queued: it gets the clock, and the
  // label below comes from "pending", the key under which the texts hold that state.
  const known = (status in marks ? status : 'queued') as keyof typeof marks
  const [Mark, color] = marks[known]
  const label = t(`scheduled.status.${known === 'queued' ? 'pending' : known}`)
  return (
    <Tooltip content={label}>
      <span role="img" aria-label={label} className="shrink-0">
        <Mark aria-hidden className={cn('size-4', color)} />
      </span>
    </Tooltip>
  )
}
