/*
 * Computes all of a dashboard's figures from one list of tasks: totals, counts by status and
 * priority, a trend over fourteen days, and short lists of up to six tasks. The list is first
 * split into open and done tasks, and the later figures draw on those parts. Today and the zone
 * come from the caller, so nothing here reads the clock.
 */
import { addDays, type Day } from '#lib/day.ts'
import { countByDay } from '#lib/zone.ts'
import { share } from './share.ts'
import { isOverdue, priorityRank, type WorkstepTask } from './task.ts'

const mostListed = 6
const trendDays = 14

/**
 * Groups come in the order in which their first task appears; a status that no task has is left
 * out.
 */
const countBy = (tasks: readonly WorkstepTask[], field: 'status' | 'priority') =>
  [...Map.groupBy(tasks, (task) => task[field])].map(([key, held]) => ({ key, value: held.length }))

/** The first few in an order, without sorting the thousands behind them. */
function first(
  tasks: readonly WorkstepTask[],
  order: (a: WorkstepTask, b: WorkstepTask) => number,
): WorkstepTask[] {
  const found: WorkstepTask[] = []
  for (const task of tasks) {
    // The place is after the last one that is not later, so equals keep their given order: with
    // days 3, 5 and 9 held, another 5 goes to index 2.
    const place = found.findLastIndex((each) => order(each, task) <= 0) + 1
    if (place < mostListed) found.splice(place, 0, task)
    if (found.length > mostListed) found.pop()
  }
  return found
}

/**
 * Plain comparison suffices because days written year first sort by time.
 */
const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)
const byDue = (a: WorkstepTask, b: WorkstepTask) => byText(a.due_date!, b.due_date!)

/** What a project's dashboard shows of its tasks, by the days of its team's time zone. */
export function dashboardMetrics(tasks: readonly WorkstepTask[], today: Day, zone: string) {
  const open = tasks.filter(({ is_completed }) => !is_completed)
  const overdue = open.filter((task) => isOverdue(task, today))
  const ahead = open.filter(({ due_date }) => due_date && due_date >= today)
  // Tasks completed without a time are left out here, as the trend and the sorting need one, but
  // they still count in the completed total.
  const done = tasks.filter(({ completed_at, is_completed }) => is_completed && completed_at)
  const completed = tasks.length - open.length
  const weekEnd = addDays(today, 7)

  // Runs from 13 days ago up to and including today.
  const days = Array.from({ length: trendDays }, (_, i) => addDays(today, i - trendDays + 1))
  const completedOn = countByDay(zone, days, done, ({ completed_at }) => completed_at!)
  const createdOn = countByDay(zone, days, tasks, ({ created_at }) => created_at)
  const activityTrend = days.map((date, i) => ({
    date,
    completed: completedOn[i]!,
    created: createdOn[i]!,
  }))
  let total = 0
  return {
    stats: {
      total: tasks.length,
      completed,
      overdue: overdue.length,
      inProgress: tasks.filter(({ status }) => status === 'in_progress').length,
      completionRate: share(completed, tasks.length),
      dueThisWeek: ahead.filter(({ due_date }) => due_date! <= weekEnd).length,
    },
    statusData: countBy(tasks, 'status'),
    priorityData: countBy(tasks, 'priority'),
    activityTrend,
    cumulativeTrend: activityTrend.map(({ date, completed }) => {
      // Sums from the trend's first day, not from the project's start: 2, 0, 3 become 2, 2, 5.
      total += completed
      return { date, total }
    }),
    upcomingTasks: first(ahead, byDue),
    recentlyCompleted: first(done, (a, b) => byText(b.completed_at!, a.completed_at!)),
    overdueTasks: first(overdue, byDue),
    unassignedTasks: first(
      open.filter(({ assignee_id }) => !assignee_id),
      (a, b) => priorityRank(a.priority) - priorityRank(b.priority),
    ),
  }
}
