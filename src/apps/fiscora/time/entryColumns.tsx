import type { Column } from '#core/ui/DataTable.tsx'
import { exactSum, roundTo } from '#lib/number.ts'
import { entryStatus } from './entryStatus.ts'
import { TimesheetStatus } from './TimesheetStatus.tsx'
import type { TimeEntry } from './timeEntries.ts'

interface Words {
  person: (id: string) => { name: string }
  taskName: (id: string | null) => string
  day: (day: string) => string
  money: (amount: number) => string
  figure: (value: number, places?: number) => string
}

const worth = ({ hours, rate, is_billable }: TimeEntry) =>
  is_billable ? roundTo(hours * rate, 6) : 0

/** The columns of every list of hours. */
export const entryColumns = ({
  person,
  taskName,
  day,
  money,
  figure,
}: Words): Column<TimeEntry>[] => [
  {
    id: 'date',
    header: 'Date',
    width: 110,
    sort: ({ date }) => date,
    cell: ({ date }) => day(date),
  },
  {
    id: 'person',
    header: 'Person',
    width: 125,
    sort: ({ user_id }) => person(user_id).name,
    cell: ({ user_id }) => person(user_id).name,
  },
  {
    id: 'project',
    header: 'Project',
    sort: ({ project_name }) => project_name,
    cell: ({ project_name }) => project_name,
  },
  { id: 'description', header: 'What was done', cell: ({ description }) => description },
  {
    id: 'hours',
    header: 'Hours',
    width: 95,
    align: 'right',
    sort: ({ hours }) => hours,
    cell: ({ hours }) => figure(hours, 2),
    total: (rows) => figure(exactSum(rows.map(({ hours }) => hours)), 2),
  },
  {
    id: 'value',
    header: 'Value',
    width: 110,
    align: 'right',
    sort: worth,
    cell: (entry) => (entry.is_billable ? money(worth(entry)) : '—'),
    total: (rows) => money(exactSum(rows.map(worth))),
  },
  {
    id: 'status',
    header: 'Status',
    width: 155,
    sort: entryStatus,
    cell: (entry) => <TimesheetStatus status={entryStatus(entry)} />,
  },
  {
    id: 'task',
    header: 'Task',
    width: 160,
    sort: ({ task_id }) => taskName(task_id),
    cell: ({ task_id }) => taskName(task_id),
  },
]
