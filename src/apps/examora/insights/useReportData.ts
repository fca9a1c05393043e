/*
 * Gathers the reads of a workspace into one object of ready figures and chart descriptions, which
 * a report picks from by key. Figures leave here as finished text, while charts keep raw numbers
 * beside their labels. Each read arrives on its own, so the object is complete in shape from the
 * first render and fills up as they come.
 */
import { useNotation } from '#core/ui/notation.ts'
import { addDays, localToday } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { useExamoraAssessments } from '../records/assessments.ts'
import {
  everyDay,
  useAssessmentFigures,
  useCounts,
  useDays,
  useSpread,
} from '../records/figures.ts'

interface ReportChart {
  kind: string
  xKey: string
  data: Record<string, unknown>[]
  series: { key: string; label: string }[]
}

/**
 * The keys are plain strings, so a lookup can miss. Undefined stands for both an unknown key and a
 * figure that has no value yet.
 */
export interface ReportData {
  figures: Record<string, string | undefined>
  charts: Record<string, ReportChart | undefined>
}

/** Everything that a report can show, by the keys of its catalogue. */
export function useReportData(workspaceId: string): ReportData {
  const counts = useCounts(workspaceId).data
  const spread = useSpread(workspaceId).data
  const { assessments } = useExamoraAssessments(workspaceId)
  const figures = useAssessmentFigures(workspaceId).data ?? []
  // Today counts as well, so 89 days back makes 90 days. The same day goes to the read and to
  // `everyDay`, which keeps the two on one span.
  const since = addDays(localToday(), -89)
  const days = useDays(workspaceId, since).data ?? []
  const { figure, shortDay } = useNotation()
  // Stays undefined until the counts are there, so that loading does not pass for 0 people. A
  // status without a count adds 0.
  const people = counts && sum(Object.values(counts.candidates).map((count) => count ?? 0))
  // The share of passes is left out where the count is 0, which also avoids a division by zero.
  // With 30 passed of 40 it is 75%.
  return {
    figures: {
      candidates: people === undefined ? undefined : figure(people),
      completed: figure(counts?.invitations.completed ?? 0),
      average: spread?.average == null ? undefined : `${figure(spread.average, 1)}%`,
      passed: spread?.count ? `${Math.round((100 * spread.passed) / spread.count)}%` : undefined,
    },
    charts: {
      scores: {
        kind: 'bar',
        xKey: 'band',
        data: (spread?.buckets ?? []).map((count, i) => ({
          band: `${i ? i * 10 + 1 : 0}-${i * 10 + 10}`,
          people: count,
        })),
        series: [{ key: 'people', label: 'People' }],
      },
      activity: {
        kind: 'area',
        xKey: 'day',
        data: everyDay(days, since).map((row) => ({ ...row, day: shortDay(row.day) })),
        series: [{ key: 'completed', label: 'Completed' }],
      },
      assessments: {
        kind: 'bar',
        xKey: 'title',
        data: figures.flatMap(({ assessment_id, average }) => {
          const title = assessments.find(({ id }) => id === assessment_id)?.title
          // Leaves out assessments without a title or a result; an average of 0 keeps its bar.
          return title && average !== null ? [{ title, average }] : []
        }),
        series: [{ key: 'average', label: 'Average' }],
      },
    },
  }
}
