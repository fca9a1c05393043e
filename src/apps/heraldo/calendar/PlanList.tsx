import { CalendarDays } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure, writeInWords } from '#core/ui/notation.ts'
import type { PlannedSend } from './plannedSends.ts'

const columns: Column<PlannedSend>[] = [
  { id: 'name', header: 'Campaign', minWidth: 180, cell: (plan) => plan.campaign_name },
  {
    id: 'at',
    header: 'When',
    width: 190,
    sort: (plan) => plan.scheduled_at,
    cell: ({ scheduled_at }) =>
      writeInWords(scheduled_at, {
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
    cell: (plan) => (plan.audience_size ? writeFigure(plan.audience_size) : '—'),
  },
  {
    id: 'state',
    header: 'Status',
    width: 130,
    cell: ({ status, conflict }) =>
      status === 'cancelled' ? (
        <Badge>Cancelled</Badge>
      ) : (
        conflict && (
          <Badge tone="warning">
            <span title={conflict}>Conflict</span>
          </Badge>
        )
      ),
  },
]

interface PlanListProps {
  plans: readonly PlannedSend[]
  commandsOf?: (plan: PlannedSend) => Command[]
}

/** Everything that is planned, the next one first. */
export function PlanList({ plans, commandsOf }: PlanListProps) {
  const { open } = useFrame()
  return (
    <DataTable
      label="Planned sends"
      columns={columns}
      rows={plans}
      fill
      rowId={({ id }) => id}
      onOpen={({ campaign_id }) => campaign_id && open(`campaign/${campaign_id}`)}
      rowCommands={commandsOf}
      empty={<EmptyState icon={CalendarDays} title="Nothing is planned" />}
    />
  )
}
