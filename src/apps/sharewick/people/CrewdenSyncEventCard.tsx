import { UserMinus, UserPlus } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { PeopleSyncEvent } from './syncEvents.ts'

interface CrewdenSyncEventCardProps {
  event: PeopleSyncEvent
  onDismiss: () => unknown
  onAcknowledge: () => unknown
  onCreateGrant?: (shareholderId: string) => unknown
  onOpenExerciseQueue?: () => unknown
}

export function CrewdenSyncEventCard({
  event,
  onDismiss,
  onAcknowledge,
  onCreateGrant,
  onOpenExerciseQueue,
}: CrewdenSyncEventCardProps) {
  const { format } = useEquity()
  const payload = readObject(event.payload)
  const text = (name: string) => readFilled(payload[name])
  const day = (name: string) => {
    const value = text(name)
    return value ? format.formatDate(value) : '—'
  }
  const leaves = event.event_type === 'termination_pte'
  const Icon = leaves ? UserMinus : UserPlus
  const { shareholder_id: shareholderId } = event

  return (
    <article className="flex gap-3 rounded-lg border bg-card p-4">
      <Icon
        aria-hidden
        className={cn('mt-0.5 size-4 shrink-0', leaves ? 'text-warning' : 'text-success')}
      />
      <div className="min-w-0 flex-1">
        <h3 className="flex items-center gap-2 font-medium">
          <span className={leaves ? 'text-warning' : 'text-success'}>
            {leaves ? 'Termination' : 'New hire'}: {text('employee_name') ?? 'Employee'}
          </span>
          <Badge tone="outline">{format.formatDate(event.created_at)}</Badge>
        </h3>
        {leaves ? (
          <p className="mt-1 text-muted-foreground">
            Termination date: {day('termination_date')} · status: {text('employment_status')}
            <br />
            Linked shareholder: {text('shareholder_name') ?? '—'}. Start the post-termination
            exercise (PTE) flow before the option window closes.
          </p>
        ) : (
          <p className="mt-1 text-muted-foreground">
            {text('job_title') && `Role: ${text('job_title')} · `}
            Hired: {day('hire_date')}
            {text('email') && ` · ${text('email')}`}
            <br />
            Consider issuing a new-hire equity grant.
          </p>
        )}
        <div className="mt-3 flex gap-2">
          {leaves && onOpenExerciseQueue && (
            <Button size="sm" onClick={onOpenExerciseQueue}>
              Open exercise queue
            </Button>
          )}
          {!leaves && onCreateGrant && shareholderId && (
            <Button size="sm" onClick={() => onCreateGrant(shareholderId)}>
              Create grant
            </Button>
          )}
          <Button size="sm" variant="outline" onClick={onAcknowledge}>
            Mark handled
          </Button>
          <Button size="sm" variant="ghost" onClick={onDismiss}>
            Dismiss
          </Button>
        </div>
      </div>
    </article>
  )
}
