import { useQuery } from '@tanstack/react-query'
import { usePeople } from '#core/talk/usePeople.ts'
import { cn } from '#core/ui/cn.ts'
import {
  type AlertEvent,
  type ArchiveAlert,
  buildAlertTimeline,
} from '#lib/banking/alerts/archiveAlerts.ts'
import { useFinanceFormats } from '../../../frame/formats.ts'
import { alertActivity } from './archiveAlerts.ts'

const dots: Record<AlertEvent['kind'], string> = {
  created: 'bg-destructive',
  escalated: 'bg-warning',
  auto_healed: 'bg-success',
  force_heal: 'bg-primary',
  acknowledged: 'bg-primary',
  bulk_acknowledged: 'bg-primary',
  resolved: 'bg-success',
}

export function AlertTimelineEntries({ events }: { events: readonly AlertEvent[] }) {
  const formats = useFinanceFormats()
  const person = usePeople(events.map(({ actorId }) => actorId))
  return (
    <ol aria-label="Activity timeline" className="flex flex-col gap-2 border-l pl-4">
      {events.map(({ kind, at, actorId, label, detail }) => (
        <li key={`${kind} ${at}`} className="relative text-xs">
          <span
            aria-hidden
            className={cn('absolute top-1 -left-[1.22rem] size-2 rounded-full', dots[kind])}
          />
          <span className="font-medium">{label}</span>{' '}
          <span className="text-muted-foreground">
            {formats.moment(at)} · by {actorId ? person(actorId).name : 'the system'}
          </span>
          {detail && <span className="block text-muted-foreground">{detail}</span>}
        </li>
      ))}
    </ol>
  )
}

interface AlertActivityTimelineProps {
  alert: ArchiveAlert
  companyId: string
}

export function AlertActivityTimeline({ alert, companyId }: AlertActivityTimelineProps) {
  const { data, error } = useQuery(alertActivity(companyId, alert.id))
  if (error) return <p className="text-destructive">Failed to load activity for this alert.</p>
  if (!data) return <p className="text-muted-foreground">Loading activity…</p>
  return <AlertTimelineEntries events={buildAlertTimeline(alert, data)} />
}
