import { format, parseISO } from 'date-fns'
import { cn } from '#core/ui/cn.ts'
import { intoView } from '#core/ui/intoView.ts'
import type { Day } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import type { WeekRow } from '#lib/projects/week.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useProjects } from '../projects/projects.ts'
import { useTaskNames } from './taskNames.ts'
import type { StoredEntry } from './timeEntries.ts'
import { WeekCell } from './WeekCell.tsx'

interface WeekGridProps {
  days: readonly Day[]
  rows: readonly WeekRow<StoredEntry>[]
  today: Day
  chosenDay: Day
  onChooseDay: (day: Day) => void
  onCommit: (row: WeekRow<StoredEntry>, day: Day, hours: number) => void
  onOpen: (day: Day) => void
}

/** A week as people fill it in: a line for each project and task, a column for each day. */
export function WeekGrid({
  days,
  rows,
  today,
  chosenDay,
  onChooseDay,
  onCommit,
  onOpen,
}: WeekGridProps) {
  const { projects } = useProjects()
  const taskName = useTaskNames()
  const { figure } = useFinanceFormats()
  const written = (hours: number) => (hours > 0 ? figure(hours) : '')
  const hours = (entries: readonly StoredEntry[]) =>
    written(exactSum(entries.map((entry) => entry.hours)))
  return (
    <div className="shrink-0 overflow-x-auto rounded-lg border bg-card">
      <table aria-label="Hours of the week" className="w-full min-w-150 table-fixed">
        <thead>
          <tr className="border-b text-muted-foreground text-xs">
            <th scope="col" className="h-11 px-3 text-left font-medium">
              Project
            </th>
            {days.map((day) => (
              <th key={day} scope="col" className="w-[10%] border-l p-0 font-medium">
                <button
                  type="button"
                  aria-pressed={day === chosenDay}
                  onClick={() => onChooseDay(day)}
                  ref={day === today ? intoView : undefined}
                  className={cn(
                    'flex h-11 w-full flex-col items-center justify-center hover:bg-accent focus-visible:-outline-offset-2',
                    day === today && 'text-primary',
                    day === chosenDay && 'bg-accent',
                  )}
                >
                  <span>{format(parseISO(day), 'EEE')}</span>
                  <span className="font-semibold text-foreground text-sm tabular-nums">
                    {format(parseISO(day), 'd')}
                  </span>
                </button>
              </th>
            ))}
            <th scope="col" className="w-[9%] border-l px-3 text-right font-medium">
              Total
            </th>
          </tr>
        </thead>
        <tbody className="divide-y">
          {rows.map((row) => {
            const project = projects.find(({ id }) => id === row.project_id)?.name ?? 'Unknown'
            const task = taskName(row.task_id)
            return (
              <tr key={row.key}>
                <th scope="row" className="truncate px-3 text-left font-normal">
                  <span title={project}>{project}</span>
                  {task && (
                    <span className="block truncate text-muted-foreground text-xs">{task}</span>
                  )}
                </th>
                {days.map((day, i) => (
                  <WeekCell
                    key={day}
                    label={`${[project, task].filter(Boolean).join(', ')}, ${format(parseISO(day), 'EEEE d MMMM')}`}
                    entries={row.cells[i] ?? []}
                    isToday={day === today}
                    onFocus={() => onChooseDay(day)}
                    onCommit={(typed) => onCommit(row, day, typed)}
                    onOpen={() => onOpen(day)}
                  />
                ))}
                <td className="border-l px-3 text-right font-medium tabular-nums">
                  {written(row.total)}
                </td>
              </tr>
            )
          })}
        </tbody>
        <tfoot>
          <tr className="border-t bg-muted/40 font-medium">
            <th scope="row" className="h-9 px-3 text-left font-medium">
              Total
            </th>
            {days.map((day, i) => (
              <td key={day} className="border-l text-center tabular-nums">
                {hours(rows.flatMap(({ cells }) => cells[i] ?? []))}
              </td>
            ))}
            <td className="border-l px-3 text-right tabular-nums">
              {hours(rows.flatMap(({ cells }) => cells.flat()))}
            </td>
          </tr>
        </tfoot>
      </table>
    </div>
  )
}
