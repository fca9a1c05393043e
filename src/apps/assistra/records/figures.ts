/*
 * Fetches the figures for reports and for customer satisfaction, both counted by functions in the
 * database. For a report, `daysOf` turns a period into two days by the workspace's clock, and
 * `reportOf` turns these into moments and sends them along with the zone. Satisfaction comes as
 * figures over all surveys and, apart from that, a list of the latest ones.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { addDays, addMonths, type Day } from '#lib/day.ts'
import { dayIn, startOfDayIn } from '#lib/zone.ts'
import { useHelpdesk } from './desk.ts'

export interface AgentLine {
  assignee_id: string
  /** Also of who has left since. */
  name: string | null
  ticketCount: number
  resolvedCount: number
  avgResolutionHours: number | null
  avgSatisfaction: number | null
  slaBreachCount: number
}

/**
 * The shape in which `assistra_report` answers. Averages can be null, unlike the counts, so check
 * them before formatting.
 */
export interface HelpdeskReport {
  total: number
  resolved: number
  breaches: number
  waiting: number
  avgFirstResponseHours: number | null
  avgResolutionHours: number | null
  avgSatisfaction: number | null
  agents: AgentLine[]
  days: { day: string; created: number }[]
  priorities: Record<string, number>
  channels: Record<string, number>
}

export type ReportPeriod = '7' | '30' | '90' | 'month'

/** The first day of a period, and the first one after it. */
export function daysOf(period: ReportPeriod, zone: string): [from: Day, to: Day] {
  const today = dayIn(zone)
  // Today is one of the days counted: on 2027-01-31, '7' begins six days earlier, on 2027-01-25,
  // and ends before 2027-02-01.
  if (period !== 'month') return [addDays(today, 1 - Number(period)), addDays(today, 1)]
  // 'month' is the last full month, not the running one: on 2027-02-01 it goes from 2027-01-01 to
  // 2027-02-01.
  const month = `${today.slice(0, 7)}-01`
  return [addMonths(month, -1), month]
}

/** The tickets of a time, counted by the database: the same for everybody, wherever they print it. */
export const reportOf = (workspaceId: string | undefined, [from, to]: [Day, Day], zone: string) =>
  tableQuery<HelpdeskReport>({
    key: ['assistra-report', workspaceId ?? null, from, to, zone],
    tables: ['assistra_tickets'],
    enabled: Boolean(workspaceId),
    // A day begins at another moment in each zone: 2027-02-01 in Berlin starts at 23:00 UTC on 31
    // January. `p_to` is the start of the first day after the period.
    read: async () => {
      const report = await callDatabase('assistra_report', {
        p_workspace_id: workspaceId ?? '',
        p_from: new Date(startOfDayIn(zone, from)).toISOString(),
        p_to: new Date(startOfDayIn(zone, to)).toISOString(),
        p_zone: zone,
      })
      // The cast checks nothing at run time, so a change to the database function has to be made
      // in the interface too.
      return report as unknown as HelpdeskReport
    },
  })

/**
 * `responseRate` is a percentage: 4 answers to 10 surveys give 40, not 0.4.
 */
export interface CsatMetrics {
  totalSurveys: number
  totalResponses: number
  responseRate: number
  avgRating: number | null
  npsScore: number | null
  ratingDistribution: { rating: number; count: number }[]
  recentFeedback: {
    rating: number
    comment: string
    submitted_at: string
    contact_name: string | null
  }[]
  trendByWeek: { week: string; avgRating: number; count: number }[]
}

/**
 * Shares the beginning of its key with `surveysOf`; the word 'metrics' keeps the two results from
 * overwriting each other.
 */
const metricsOf = (workspaceId: string | undefined) =>
  tableQuery<CsatMetrics>({
    key: ['assistra-csat', workspaceId ?? null, 'metrics'],
    tables: ['assistra_csat_surveys'],
    enabled: Boolean(workspaceId),
    read: async () => {
      // The zone of the browser, whereas the report takes its zone from the caller.
      const p_zone = Intl.DateTimeFormat().resolvedOptions().timeZone
      const args = { p_workspace_id: workspaceId ?? '', p_zone }
      return (await callDatabase('assistra_csat_metrics', args)) as unknown as CsatMetrics
    },
  })

const surveysOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['assistra-csat', workspaceId ?? null],
    tables: ['assistra_csat_surveys'],
    enabled: Boolean(workspaceId),
    // Newest first, with the id to settle equal times, and no more than 200.
    read: async () =>
      dataOf(
        await supabase
          .from('assistra_csat_surveys')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(200),
      ) ?? [],
  })

/** How content customers are: the figures over all surveys, and the latest of these. */
export function useCsatSurveys() {
  // Don't work out figures from `surveys`, which may be cut. `isLoading` speaks for that list
  // alone; `metricsQuery` carries its own state.
  const { workspaceId } = useHelpdesk()
  const { data: surveys = [], isLoading } = useQuery(surveysOf(workspaceId))
  const metricsQuery = useQuery(metricsOf(workspaceId))
  return { surveys, isLoading, metrics: metricsQuery.data, metricsQuery }
}
