/*
 * Lays out the events of a week in one section per day, each event as a chip with its name, time,
 * status and any clash. Days are compared by the reader's local date, and the chips of a day are
 * put in order of time here, whatever order the events come in. The commands of a chip exist just
 * for events that carry a plan and when the caller supplies them. The lookup of status labels is
 * shared with the list view.
 */
import { TriangleAlert } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { writeTime } from '#core/ui/notation.ts'
import { automationStatus } from '../automations/automationStatus.ts'
import { lookOf } from '../parts/campaignLooks.ts'
import type { CalendarEvent } from './calendarEvents.ts'
import type { PlannedSend } from './plannedSends.ts'

interface PlanWeekProps {
  week: readonly Date[]
  events: readonly CalendarEvent[]
  commandsOf?: (plan: PlannedSend) => Command[]
}

/** Seven days by the reader's own clock, side by side where there is room. */
export function PlanWeek({ week, events, commandsOf }: PlanWeekProps) {
  // Dates are compared as text such as "Mon Mar 01 2027", which leaves out the time of day.
  const today = new Date().toDateString()
  return (
    <div className="@container min-h-0 flex-1 overflow-y-auto">
      <div className="grid grid-cols-1 @3xl:min-h-full @3xl:grid-cols-7 gap-2">
        {week.map((day) => {
          // Both sides use local time, so a send at 23:30 UTC stands on the following day for a
          // reader two hours ahead of UTC. The filter returns a new array, so sorting it leaves
          // the events of the caller as they were.
          const own = events
            .filter(({ at }) => new Date(at).toDateString() === day.toDateString())
            .sort((a, b) => a.at.localeCompare(b.at))
          return (
            <section
              key={day.toISOString()}
              aria-label={day.toDateString()}
              className={cn(
                'flex min-w-0 flex-col gap-2 rounded-lg border p-2',
                day.toDateString() === today && 'bg-primary-tint',
              )}
            >
              <h2 className="text-muted-foreground text-xs">
                {day.toLocaleDateString('en-US', { weekday: 'short' })} {day.getDate()}
              </h2>
              {own.length === 0 && <p className="text-muted-foreground text-xs">No sends</p>}
              {own.map((event) => (
                <EventChip
                  key={event.id}
                  event={event}
                  commands={event.plan && commandsOf?.(event.plan)}
                />
              ))}
            </section>
          )
        })}
      </div>
    </div>
  )
}

/** The status of an event, as its own app's part calls it. */
export const eventLook = ({ kind, status }: CalendarEvent) =>
  kind === 'automation' ? automationStatus(status) : lookOf(status)

/**
 * One event on a day. Without a place, as for a plan that has no campaign, its name is a disabled
 * button.
 */
function EventChip({ event, commands }: { event: CalendarEvent; commands: Command[] | undefined }) {
  const { open } = useFrame()
  const { name, at, kind, place, conflict, status } = event
  // Plans have the card background, while campaigns and automations are muted. Automations show a
  // word in place of the time, because theirs is the moment of the last change.
  return (
    <div
      title={conflict ?? undefined}
      className={cn(
        'rounded-md border bg-card p-2 text-xs',
        conflict && 'border-warning',
        kind !== 'plan' && 'bg-muted',
        status === 'cancelled' && 'opacity-50',
      )}
    >
      <div className="flex items-start justify-between gap-1">
        <button
          type="button"
          disabled={!place}
          className="finger-room min-w-0 truncate text-left font-medium enabled:hover:underline"
          onClick={() => place && open(place)}
        >
          {name}
        </button>
        {commands && (
          <CommandMenu
            label={`Actions for ${name}`}
            className="-mt-1.5 -mr-1.5"
            commands={commands}
          />
        )}
      </div>
      <p className="text-muted-foreground">
        {kind === 'automation' ? 'Automation' : writeTime(at)} · {eventLook(event).label}
      </p>
      {conflict && (
        <Badge tone="warning">
          <TriangleAlert aria-hidden className="size-3" /> Conflict
        </Badge>
      )}
    </div>
  )
}
