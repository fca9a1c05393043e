/*
 * Describes the columns of the matters list. Most cells read the matter itself, while the next
 * date, the progress and the responsible person come from two lookup functions handed in by the
 * list. Columns filled by those lookups have no sort.
 */
import { Bar } from '#core/ui/Bar.tsx'
import type { Column } from '#core/ui/DataTable.tsx'
import type { Writers } from '#core/ui/notation.ts'
import { practiceLabel } from '#lib/legal/practice.ts'
import { MatterStatusBadge } from '../parts/looks.tsx'
import type { Matter } from '../records/matters.ts'
import type { MatterState } from './matterStates.ts'

/**
 * Lookups for what the matter's own row does not hold. The state may be undefined, for instance
 * while it still loads, and the cells must cope with that.
 */
interface Known {
  state: (id: string) => MatterState | undefined
  person: (id: string | null) => string
}

/** Each sorts by the column that is its id, in the database. */
export const matterColumns = ({ day }: Writers, { state, person }: Known): Column<Matter>[] => [
  {
    id: 'title',
    header: 'Matter',
    minWidth: 220,
    sort: ({ title }) => title,
    cell: ({ title }) => <span className="font-medium">{title}</span>,
  },
  {
    id: 'matter_number',
    header: 'Number',
    width: 110,
    spare: 3,
    sort: ({ matter_number }) => matter_number,
    cell: ({ matter_number }) => matter_number,
  },
  {
    id: 'client',
    header: 'Client',
    width: 170,
    spare: 5,
    sort: ({ client }) => client,
    cell: ({ client }) => client || '—',
  },
  {
    id: 'practice_area',
    header: 'Practice',
    width: 150,
    spare: 4,
    sort: ({ practice_area }) => practice_area,
    cell: ({ practice_area }) => practiceLabel(practice_area),
  },
  {
    id: 'status',
    header: 'Status',
    width: 115,
    sort: ({ status }) => status,
    cell: ({ status }) => <MatterStatusBadge status={status} />,
  },
  {
    id: 'next',
    header: 'Next date',
    width: 190,
    // Late events win over the next date: with late at 2 the cell says “2 late” even if next_on is
    // set. A missing state counts as nothing late and nothing next, which shows the dash.
    cell: ({ id }) => {
      const { next_on, next_title, late = 0 } = state(id) ?? {}
      if (late > 0) return <span className="text-destructive">{`${late} late`}</span>
      return next_on ? `${day(next_on)} · ${next_title}` : '—'
    },
  },
  {
    id: 'progress',
    header: 'Progress',
    width: 100,
    spare: 2,
    // With done at 3 and steps at 4 the bar gets 0.75 beside “3/4”. Without steps a dash stands
    // here, which also avoids dividing by zero.
    cell: ({ id }) => {
      const { done = 0, steps = 0 } = state(id) ?? {}
      return steps > 0 ? (
        <span className="flex items-center gap-2">
          <Bar fraction={done / steps} />
          <span className="text-muted-foreground text-xs tabular-nums">{`${done}/${steps}`}</span>
        </span>
      ) : (
        '—'
      )
    },
  },
  {
    id: 'responsible_id',
    header: 'Responsible',
    width: 140,
    spare: 1,
    cell: ({ responsible_id }) => person(responsible_id),
  },
]
