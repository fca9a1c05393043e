/*
 * Shows the time entries of one week as a table with a column for each day and totals at the right
 * and the bottom. The chosen week and the choice between own and everybody's hours decide both the
 * query and the grouping: rows are tasks for the reader's own hours, and people for everybody's.
 * The cells, row totals and bottom line are all summed from the same loaded entries, so they agree
 * with one another.
 */
import { CalendarClock } from 'lucide-react'
import { useState } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { intoView } from '#core/ui/intoView.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { daysFrom, formatDay, weekOf } from '#core/views/spans.ts'
import { localToday } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { formatMinutes } from '#lib/tasks/clock.ts'
import { WeekChoice } from '../parts/WeekChoice.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useWeekEntries, type WorkstepTimeEntry } from './timeEntries.ts'

/**
 * The single place where minutes are added up, for cells, rows and the bottom line alike.
 */
const minutesOf = (entries: readonly WorkstepTimeEntry[]) =>
  sum(entries.map(({ duration_minutes }) => duration_minutes))

/** The hours of a week by task and day: the reader's own, or everybody's by person. */
export default function WorkstepTimesheetView() {
  const { workspaceId, userId, all, openTask } = useWorkstepApp()
  const today = localToday()
  // Holds the first day that weekOf gives for today, worked out once when the view opens. After
  // that only WeekChoice moves it.
  const [start, setStart] = useState(() => weekOf(today)[0]!)
  const [whose, setWhose] = useState<'own' | 'all'>('own')
  // For everyone, undefined takes the place of the user id, so the query isn't narrowed to one
  // person.
  const query = useWeekEntries(workspaceId, start, whose === 'own' ? userId : undefined)
  // Hooks can't wait for the data, so an empty list of people is asked for until the entries are
  // there.
  const nameOf = usePeople(query.data?.map(({ user_id }) => user_id) ?? [])
  // The columns are built from start and not from the entries, so a day without hours still has
  // its column.
  const days = daysFrom(start, 7)
  // A day without minutes stays blank, which keeps the table readable. Two entries of 30 and 45
  // minutes on the same day appear as one figure for 75. The totals call formatMinutes directly,
  // and so are written even when they are 0.
  const cell = (entries: readonly WorkstepTimeEntry[]) => {
    const minutes = minutesOf(entries)
    return minutes ? formatMinutes(minutes) : ''
  }
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <WeekChoice start={start} today={today} onChange={setStart} />
        <SegmentedControl
          label="Whose hours"
          value={whose}
          onValueChange={setWhose}
          options={[
            { value: 'own', label: 'Mine' },
            { value: 'all', label: 'Everyone' },
          ]}
          className="ml-auto"
        />
      </div>
      <QueryView
        query={query}
        failure="The hours could not be loaded."
        empty={
          <EmptyState
            icon={CalendarClock}
            title="No hours in this week"
            description="Start the timer of a task, or write down its hours there."
          />
        }
      >
        {(entries) => {
          // An entry whose task is gone has no task_id and is grouped by its title, so deleted
          // tasks with the same title share a row. The rows stand in the order in which their
          // first entry comes in the loaded list.
          const rows = Map.groupBy(entries, (entry) =>
            whose === 'own' ? (entry.task_id ?? entry.task_title) : entry.user_id,
          )
          // The table keeps a minimum width and scrolls sideways on narrow screens; the ref on
          // today's heading passes that cell to intoView when today is in the week.
          return (
            <div className="overflow-x-auto rounded-lg border bg-card">
              <table className="w-full min-w-[44rem] border-collapse whitespace-nowrap text-right tabular-nums">
                <thead className="text-muted-foreground text-xs">
                  <tr className="border-b">
                    <th scope="col" className="px-3 py-2 text-left font-medium">
                      {whose === 'own' ? 'Task' : 'Person'}
                    </th>
                    {days.map((day) => (
                      <th
                        key={day}
                        scope="col"
                        ref={day === today ? intoView : undefined}
                        className={cn('w-20 px-2 font-medium', day === today && 'text-primary')}
                      >
                        {formatDay(day, { weekday: 'short', day: 'numeric' })}
                      </th>
                    ))}
                    <th scope="col" className="w-24 px-3 font-medium">
                      Total
                    </th>
                  </tr>
                </thead>
                <tbody>
                  {[...rows].map(([key, own]) => {
                    // A group exists only because an entry fell into it, so the first one is
                    // there. It speaks for the whole row just in what the row is grouped by: among
                    // everybody's hours that is user_id, while the task fields belong to that one
                    // entry and are not shown.
                    const { task_id, project_id, task_title, user_id } = own[0]!
                    // May find nothing, if the project is not among those in the app's list. The
                    // row then lacks the icon but can still be opened.
                    const project = all.find(({ id }) => id === project_id)
                    // Opening a task takes both its id and its project's id. A row that lacks
                    // either one shows the title kept in the entry as plain text.
                    return (
                      <tr key={key} className="h-9 border-b">
                        <th
                          scope="row"
                          title={whose === 'all' ? nameOf(user_id).name : (task_title ?? undefined)}
                          className="max-w-64 truncate max-sm:max-w-36 px-3 text-left font-normal"
                        >
                          {whose === 'all' ? (
                            nameOf(user_id).name
                          ) : task_id && project_id ? (
                            <button
                              type="button"
                              className="block max-w-full truncate hover:underline"
                              onClick={() => openTask({ id: task_id, projectId: project_id })}
                            >
                              {project && (
                                <IconDisplay
                                  icon={project.icon}
                                  className="mr-1.5 inline-grid align-middle"
                                />
                              )}
                              {task_title}
                            </button>
                          ) : (
                            <span title="This task was deleted">{task_title}</span>
                          )}
                        </th>
                        {days.map((day) => (
                          <td key={day} className="px-2">
                            {cell(own.filter((entry) => entry.day === day))}
                          </td>
                        ))}
                        <td className="px-3 font-medium">{formatMinutes(minutesOf(own))}</td>
                      </tr>
                    )
                  })}
                </tbody>
                <tfoot>
                  <tr className="h-9 bg-muted font-semibold">
                    <th scope="row" className="px-3 text-left">
                      Total
                    </th>
                    {days.map((day) => (
                      <td key={day} className="px-2">
                        {cell(entries.filter((entry) => entry.day === day))}
                      </td>
                    ))}
                    <td className="px-3">{formatMinutes(minutesOf(entries))}</td>
                  </tr>
                </tfoot>
              </table>
            </div>
          )
        }}
      </QueryView>
    </div>
  )
}
