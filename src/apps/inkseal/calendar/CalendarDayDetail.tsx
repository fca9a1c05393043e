import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { capitalize } from '#lib/text.ts'
import { EventIcon } from './CalendarAgenda.tsx'
import { CALENDAR_EVENT_TYPES, type CalendarEvent } from './calendarEvents.ts'

const priorityColors: Record<string, string> = { high: 'text-destructive', medium: 'text-warning' }

interface CalendarDayDetailProps {
  /** Those of the chosen day. */
  events: readonly CalendarEvent[]
  onOpen: (documentId: string) => void
}

export function CalendarDayDetail({ events, onOpen }: CalendarDayDetailProps) {
  return events.map(({ id, type, title, time, priority, documentId }) => (
    <Card key={id} className="flex flex-col items-start gap-2 p-3">
      <div className="flex w-full items-center gap-2">
        <EventIcon type={type} />
        <span className="flex-1 text-muted-foreground text-xs">
          {CALENDAR_EVENT_TYPES[type].label}
        </span>
        {time && <span className="text-xs tabular-nums">{time}</span>}
      </div>
      <p className="wrap-anywhere font-medium">{title}</p>
      {priority && (
        <p className="text-muted-foreground text-xs">
          Priority:{' '}
          <span className={cn('font-medium', priorityColors[priority])}>
            {capitalize(priority)}
          </span>
        </p>
      )}
      {documentId && (
        <Button size="sm" variant="outline" onClick={() => onOpen(documentId)}>
          View Document
        </Button>
      )}
    </Card>
  ))
}
