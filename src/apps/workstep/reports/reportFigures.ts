/*
 * Fetches a workspace's report from the database and turns the untyped answer into figures the
 * views can rely on. useReport translates the period into a number of days, calls workstep_report
 * and passes the answer through readReport, where missing numbers become 0.
 */
import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import { share } from '#lib/tasks/share.ts'

/**
 * The single source for the choices on screen, the Period type and the days sent. 'all' has no
 * days, which means no limit.
 */
export const periods = [
  { value: '7d', label: '7 days', days: 7 },
  { value: '30d', label: '30 days', days: 30 },
  { value: '90d', label: '90 days', days: 90 },
  { value: 'all', label: 'All time', days: undefined },
] as const
export type Period = (typeof periods)[number]['value']

/**
 * Keeps the keys as they come and makes each value a number, with 0 for what can't be read as one.
 */
const counts = (value: unknown) =>
  Object.fromEntries(Object.entries(readObject(value)).map(([key, n]) => [key, readNumber(n, 0)]))

/** Counted by the database, so that a report holds however many tasks there are. */
function readReport(answer: unknown) {
  const report = readObject(answer)
  const count = (key: string) => readNumber(report[key], 0)
  return {
    stats: {
      totalTasks: count('total'),
      completedTasks: count('completed'),
      inProgressTasks: count('in_progress'),
      overdueTasks: count('overdue'),
      completionRate: share(count('completed'), count('total')),
      avgCompletionDays: count('avg_days'),
    },
    status: counts(report.status),
    priority: counts(report.priority),
    members: readList(report.members).map((each) => {
      const member = readObject(each)
      return {
        userId: readText(member.user_id, ''),
        completed: readNumber(member.completed, 0),
        inProgress: readNumber(member.in_progress, 0),
        overdue: readNumber(member.overdue, 0),
      }
    }),
    weeks: readList(report.weeks).map((each) => {
      const week = readObject(each)
      return {
        start: readText(week.start, ''),
        created: readNumber(week.created, 0),
        completed: readNumber(week.completed, 0),
      }
    }),
  }
}

/**
 * The key names everything the call depends on, so each mix of project, period and day is kept
 * apart.
 */
export const useReport = (
  workspaceId: string,
  projectId: string | undefined,
  period: Period,
  today: Day,
) =>
  useQuery({
    ...tableQuery({
      key: ['workstep', 'report', workspaceId, projectId ?? null, period, today],
      tables: ['workstep_projects'],
      read: async () => {
        // '7d' gives 7, while 'all' gives undefined and is sent as null. The casts below only
        // satisfy the types; null still goes out.
        const days = periods.find(({ value }) => value === period)?.days
        return readReport(
          await callDatabase('workstep_report', {
            p_workspace_id: workspaceId,
            p_project_id: (projectId ?? null) as string,
            p_days: (days ?? null) as number,
            p_today: today,
          }),
        )
      },
    }),
    // While another period or project loads, the former figures stay on screen.
    placeholderData: (before) => before,
  })
