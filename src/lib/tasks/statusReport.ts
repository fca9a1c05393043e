/*
 * Builds a project status report as Markdown from figures, insights and member rows that the
 * caller has already worked out; nothing is counted or sorted here. The period and the insight
 * types are turned into words and signs through two lookup tables, each with a fallback for a key
 * it lacks. The finished lines are joined with newlines into one string.
 */
import { monthNames } from '#lib/day.ts'

interface ReportStats {
  totalTasks: number
  completedTasks: number
  inProgressTasks: number
  overdueTasks: number
  completionRate: number
  avgCompletionDays: number
}

export interface ReportMember {
  userId: string
  name: string
  completed: number
  inProgress: number
  overdue: number
}

export interface Insight {
  type: string
  text: string
}

const periods: Record<string, string | undefined> = {
  '7d': 'Last 7 days',
  '30d': 'Last 30 days',
  '90d': 'Last 90 days',
}
/**
 * A period without an entry in the table reads as "All time".
 */
const periodWords = (period: string): string => periods[period] ?? 'All time'

const markers: Record<string, string | undefined> = { warning: '⚠️', success: '✅', tip: '💡' }

interface ReportSources {
  projectName: string
  period: string
  today: Date
  stats: ReportStats
  insights: readonly Insight[]
  members: readonly ReportMember[]
}

/** The report in Markdown, where the model gave insights and no text of its own. */
export function writeStatusReport(report: ReportSources): string {
  const { projectName, period, today, stats, insights, members } = report
  // The getters read the date in the local time zone of the runtime, and getMonth counts from 0.
  const day = `${monthNames[today.getMonth()]} ${today.getDate()}, ${today.getFullYear()}`
  // The team section is left out where there are no members, and otherwise names the first five in
  // the order given.
  return [
    `# ${projectName} — Status Report`,
    `**Date:** ${day}  |  **Period:** ${periodWords(period)}`,
    '',
    '## Summary',
    `- **Total tasks:** ${stats.totalTasks}`,
    `- **Completed:** ${stats.completedTasks} (${stats.completionRate}%)`,
    `- **In Progress:** ${stats.inProgressTasks}`,
    `- **Overdue:** ${stats.overdueTasks}`,
    `- **Avg. completion time:** ${stats.avgCompletionDays} days`,
    '',
    '## Key Insights',
    ...insights.map(({ type, text }) => `- ${markers[type] ?? 'ℹ️'} ${text}`),
    ...(members.length
      ? [
          '',
          '## Team Performance',
          ...members
            .slice(0, 5)
            .map(
              ({ name, completed, overdue }) =>
                `- **${name}:** ${completed} completed, ${overdue} overdue`,
            ),
        ]
      : []),
  ].join('\n')
}
