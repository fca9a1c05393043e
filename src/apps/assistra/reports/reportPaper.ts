/*
 * Turns a loaded report into a paper of headings and tables, ready for printing. It formats
 * figures and computes none but the agents' rates, which come from the same function as on the
 * page.
 */
import { writeDay, writeFigure } from '#core/ui/notation.ts'
import { addDays, type Day } from '#lib/day.ts'
import type { Paper } from '#lib/papers/paper.ts'
import type { HelpdeskReport } from '../records/figures.ts'
import { agentName, resolvedRate } from './AgentReportRow.tsx'

/**
 * No average at all is a dash, while an average of 0 is a real but very short time and reads as
 * less than a tenth of an hour.
 */
export const writeHours = (value: number | null): string =>
  value === null ? '—' : value === 0 ? '< 0.1h' : `${value}h`

/** The report of a time as people print and file it. Who waits at this moment is no part of it. */
export function reportPaper(report: HelpdeskReport, [from, to]: [Day, Day]): Paper {
  const title = 'Helpdesk report'
  // The end day is the first one after the period, so people are shown the day before: from 1 May
  // to 8 May prints as 1 May to 7 May.
  const period = `${writeDay(from)} to ${writeDay(addDays(to, -1))}`
  // Each agent's row needs its seven cells in the order of the seven column titles.
  return {
    title,
    face: 'sans',
    blocks: [
      { kind: 'heading', level: 1, text: title },
      { kind: 'paragraph', text: `Tickets that came in from ${period}` },
      {
        kind: 'table',
        columns: [{}, { align: 'end' }],
        rows: [
          ['Tickets', writeFigure(report.total)],
          ['Resolved', writeFigure(report.resolved)],
          ['First answer after', writeHours(report.avgFirstResponseHours)],
          ['Solved after', writeHours(report.avgResolutionHours)],
          ['Satisfaction', String(report.avgSatisfaction ?? '—')],
          ['Deadlines missed', writeFigure(report.breaches)],
        ],
      },
      { kind: 'heading', level: 2, text: 'Agents' },
      {
        kind: 'table',
        columns: [
          { title: 'Agent' },
          ...['Tickets', 'Resolved', 'Solved after', 'Satisfaction', 'Missed', 'Rate'].map(
            (heading) => ({ title: heading, align: 'end' as const }),
          ),
        ],
        rows: report.agents.map((line) => [
          agentName(line),
          writeFigure(line.ticketCount),
          writeFigure(line.resolvedCount),
          writeHours(line.avgResolutionHours),
          String(line.avgSatisfaction ?? '—'),
          writeFigure(line.slaBreachCount),
          `${resolvedRate(line)}%`,
        ]),
      },
    ],
  }
}
