/*
 * Shows calendar events as a table, one row for each plan, campaign or automation. The rows are
 * handed over in the order they arrive, so the caller decides what comes first. Status labels come
 * from the same function as in the week view, which keeps the two alike.
 */
import { CalendarDays } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure, writeInWords } from '#core/ui/notation.ts'
import type { CalendarEvent } from './calendarEvents.ts'
import { eventLook } from './PlanWeek.tsx'
import type { PlannedSend } from './plannedSends.ts'

const columns: Column<CalendarEvent>[] = [
  {
    id: 'name',
    header: 'Campaign',
    minWidth: 180,
    // An automation stands on the day of its last change, not of a send, so its name says what it
    // is.
    cell: ({ name, kind }) => (kind === 'automation' ? `${name} (automation)` : name),
  },
  {
    id: 'at',
    header: 'When',
    width: 190,
    sort: ({ at }) => at,
    cell: ({ at }) =>
      writeInWords(at, {
        weekday: 'short',
        month: 'short',
        day: 'numeric',
        hour: 'numeric',
        minute: '2-digit',
      }),
  },
  {
    id: 'readers',
    header: 'Readers',
    align: 'right',
    width: 100,
    // A dash stands for both an unknown number of readers and zero.
    cell: ({ readers }) => (readers ? writeFigure(readers) : '—'),
  },
  {
    id: 'state',
    header: 'Status',
    width: 130,
    // A clash is shown in place of the status while the plan is still scheduled. Cancelled plans
    // can carry a conflict text as well, but keep their own badge.
    cell: (event) => {
      const { label, tone } = eventLook(event)
      return event.conflict && event.status === 'scheduled' ? (
        <Badge tone="warning">
          <span title={event.conflict}>Conflict</span>
        </Badge>
      ) : (
        <Badge tone={tone}>{label}</Badge>
      )
    },
  },
]

interface PlanListProps {
  events: readonly CalendarEvent[]
  commandsOf?: (plan: PlannedSend) => Command[]
}

/** Everything that is planned, the next one first, and behind it what went out. */
export function PlanList({ events, commandsOf }: PlanListProps) {
  const { open } = useFrame()
  // Events without a place don't open. Campaigns and automations carry no plan and so get an empty
  // list of commands; without commandsOf the table gets no row commands at all.
  return (
    <DataTable
      label="Sends"
      columns={columns}
      rows={events}
      fill
      rowId={({ id }) => id}
      onOpen={({ place }) => place && open(place)}
      rowCommands={commandsOf && (({ plan }) => (plan ? commandsOf(plan) : []))}
      empty={<EmptyState icon={CalendarDays} title="Nothing is planned" />}
    />
  )
}
