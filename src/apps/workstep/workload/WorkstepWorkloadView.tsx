import { useQuery } from '@tanstack/react-query'
import { UsersRound } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { intoView } from '#core/ui/intoView.ts'
import { counted } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { daysFrom, formatDay, weekOf } from '#core/views/spans.ts'
import type { Day } from '#lib/day.ts'
import { roundTo, sum } from '#lib/number.ts'
import { dayIn } from '#lib/zone.ts'
import { projectOptions } from '../parts/projectOptions.tsx'
import { useTeam } from '../parts/useTeam.ts'
import { WeekChoice } from '../parts/WeekChoice.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'

/** What a person can do in a day and a week, in hours. */
const dayHours = 8
const weekHours = 40

const workloadOf = (workspaceId: string, projectId: string | undefined, start: Day, today: Day) =>
  tableQuery({
    key: ['workstep', 'workload', workspaceId, projectId ?? null, start, today],
    tables: ['workstep_projects'],
    read: async (signal) => {
      const asked = {
        p_workspace_id: workspaceId,
        p_project_id: (projectId ?? null) as string,
        p_start: start,
        p_today: today,
      }
      const rows = await readAll((from, to) =>
        supabase.rpc('workstep_workload', asked).range(from, to).abortSignal(signal),
      )
      return rows.map((row) => ({ ...row, hours: Number(row.hours) }))
    },
  })

const everything = 'all'

/** Who has how much to do in a week, and who has too much. */
export default function WorkstepWorkloadView() {
  const { workspaceId, zone, projects } = useWorkstepApp()
  const today = dayIn(zone)
  const [start, setStart] = useState(() => weekOf(today)[0]!)
  const [projectId, setProjectId] = useState(everything)
  const query = useQuery(
    workloadOf(workspaceId, projectId === everything ? undefined : projectId, start, today),
  )
  const people = useTeam()
  const nameOf = usePeople(query.data?.map(({ user_id }) => user_id) ?? [])
  const days = daysFrom(start, 7)
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <WeekChoice start={start} today={today} onChange={setStart} />
        <Select
          aria-label="Project"
          className="ml-auto w-56"
          value={projectId}
          onValueChange={setProjectId}
          options={[{ value: everything, label: 'All projects' }, ...projectOptions(projects)]}
        />
      </div>
      <QueryView
        query={query}
        failure="The workload could not be counted."
        empty={
          <EmptyState
            icon={UsersRound}
            title="Nothing is due in this week"
            description="Open tasks count on the day that they are due, with the hours of their estimate."
          />
        }
      >
        {(rows) => {
          const held = Map.groupBy(rows, ({ user_id }) => user_id ?? '')
          const idle = people.filter(({ userId }) => !held.has(userId))
          const loads = [...held]
            .map(([userId, own]) => ({
              userId,
              own,
              hours: roundTo(sum(own.map(({ hours }) => hours)), 1),
              tasks: sum(own.map(({ tasks }) => tasks)),
              late: sum(own.map(({ late }) => late)),
            }))
            .sort((a, b) => b.hours - a.hours || b.tasks - a.tasks)
          return (
            <>
              <ul className="overflow-x-auto rounded-lg border bg-card">
                {loads.map(({ userId, own, hours, tasks, late }) => {
                  const name = userId ? nameOf(userId).name : 'Nobody yet'
                  const hasLeft = userId !== '' && !people.some((each) => each.userId === userId)
                  const isOver = userId !== '' && hours > weekHours
                  return (
                    <li
                      key={userId}
                      className="flex min-w-[36rem] items-center gap-4 border-b px-4 py-3 last:border-b-0"
                    >
                      <span className="flex w-40 shrink-0 items-center gap-2 xl:w-52">
                        <Avatar name={name} src={userId ? nameOf(userId).avatarUrl : null} />
                        <span className="min-w-0">
                          <span className="block truncate font-medium">{name}</span>
                          <span className="block text-muted-foreground text-xs">
                            {hasLeft && 'Has left · '}
                            {counted(tasks, 'task')}
                            {late > 0 && `, ${late} overdue`}
                          </span>
                        </span>
                      </span>
                      <div className="flex flex-1 gap-1.5">
                        {days.map((day) => {
                          const load = own.find((each) => each.day === day)
                          const share = Math.min(1, (load?.hours ?? 0) / dayHours)
                          const isFull = (load?.hours ?? 0) > dayHours
                          return (
                            <div key={day} className="flex flex-1 flex-col items-center gap-1">
                              <div
                                role="img"
                                aria-label={`${formatDay(day, { weekday: 'long' })}: ${counted(load?.tasks ?? 0, 'task')}, ${load?.hours ?? 0}h`}
                                title={`${counted(load?.tasks ?? 0, 'task')}, ${load?.hours ?? 0}h`}
                                className="relative flex h-10 w-full items-end overflow-hidden rounded-sm bg-accent"
                              >
                                <span
                                  className={cn(
                                    'w-full',
                                    isFull ? 'bg-destructive/40' : 'bg-primary/35',
                                  )}
                                  style={{ height: `${share * 100}%` }}
                                />
                                {load && (
                                  <span className="absolute inset-0 grid place-items-center font-medium text-xs tabular-nums">
                                    {load.tasks}
                                  </span>
                                )}
                              </div>
                              <span
                                ref={day === today ? intoView : undefined}
                                className={cn(
                                  'text-2xs text-muted-foreground',
                                  day === today && 'font-semibold text-primary',
                                )}
                              >
                                {formatDay(day, { weekday: 'short' })}
                              </span>
                            </div>
                          )
                        })}
                      </div>
                      <span className="flex w-28 shrink-0 flex-col items-end gap-1">
                        <span className="font-semibold tabular-nums">
                          {hours}h{userId && ` of ${weekHours}h`}
                        </span>
                        {isOver && <Badge tone="destructive">Too much</Badge>}
                      </span>
                    </li>
                  )
                })}
              </ul>
              {idle.length > 0 && (
                <p className="text-muted-foreground text-xs">
                  Nothing due: {idle.map(({ name }) => name).join(', ')}
                </p>
              )}
            </>
          )
        }}
      </QueryView>
    </div>
  )
}
