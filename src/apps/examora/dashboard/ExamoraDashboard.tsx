/*
 * Gathers the counts, figures, days and average score of a workspace from separate queries and
 * lays them out as cards, a health list and the latest history. The queries load independently,
 * and missing data falls back to zeros or empty lists, so the page can be drawn before all have
 * answered. Only the counts can replace the page with a failure. Daily rows are summed into weeks
 * for the small charts, and assessments are joined with their figures for the health list.
 */
import { ClipboardCheck, ClipboardList, Plus, Target, Users } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { History } from '#core/history/History.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { candidateStatuses, lookOf } from '#lib/assessments/vocabulary.ts'
import { addDays, localToday } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAssessments } from '../records/assessments.ts'
import { useAssessmentFigures, useCounts, useDays, useSpread } from '../records/figures.ts'
import { AssessmentHealth, healthOf } from './AssessmentHealth.tsx'
import { Onboarding } from './Onboarding.tsx'

/**
 * How far the small charts reach back; both the first day asked for and the number of points
 * follow from it.
 */
const weeks = 12

/** What somebody did, before the name of whom or what they did it to. */
const words = {
  started: 'began the test of',
  submitted: 'ended the test of',
  completed: 'completed the result of',
  scored_again: 'scored again:',
  reviewed: 'reviewed the result of',
  invited_again: 'wrote again to',
  given_time: 'gave more time to',
  late_answer_counted: 'counted a late answer of',
  signals_judged: 'judged the signals of',
  revoked: 'withdrew the invitation of',
  expired: 'ended the invitation of',
  judged_again: 'judged anew:',
}
/**
 * Where a click on a history entry leads, by the table of its record. A table that isn't listed
 * here, or none, leads to the invitations.
 */
const placeOf: Record<string, (id: string) => string> = {
  examora_assessments: (id) => `assessments/${id}`,
  examora_candidates: (id) => `candidates/${id}`,
  // These two have no place for a single record, so the id is ignored.
  examora_team_members: () => 'teams',
  examora_settings: () => 'audit-trail',
}

/** The workspace's assessments at a glance. */
export default function ExamoraDashboard() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { figure } = useNotation()
  const { assessments } = useExamoraAssessments(workspaceId)
  const counts = useCounts(workspaceId)
  const figures = useAssessmentFigures(workspaceId).data ?? []
  // The day 83 days ago: with today that makes 84 days, twelve full weeks of which the last ends
  // today. Without the + 1 the first week would start a day earlier and today would fall out of
  // the last one.
  const since = addDays(localToday(), -7 * weeks + 1)
  const days = useDays(workspaceId, since).data ?? []
  // Anything stored other than true counts as not dismissed.
  const [isDismissed, dismiss] = useStoredValue(
    'examora-onboarding-dismissed',
    (stored) => stored === true,
  )

  // The columns of a day that can be added up.
  type DayFigure = 'invited' | 'completed' | 'candidates' | 'points' | 'scored'
  // One sum for each week, the oldest first. A week without rows gives 0, so there are twelve
  // values however few days come back.
  const byWeek = (name: DayFigure) =>
    Array.from({ length: weeks }, (_, i) => {
      // From the first day up to, but not including, the first day of the next week, so no day is
      // counted twice. For i = 11 that is day 77 to day 83 after the start, and day 83 is today.
      const [from, to] = [addDays(since, i * 7), addDays(since, i * 7 + 7)]
      return sum(days.filter(({ day }) => day >= from && day < to).map((day) => day[name]))
    })
  // Null is kept apart from 0: the card then says "No data" instead of 0%.
  const average = useSpread(workspaceId).data?.average ?? null
  // The candidates are counted by status; the total adds up the statuses, and one without a count
  // adds nothing.
  const people = sum(Object.values(counts.data?.candidates ?? {}).map((count) => count ?? 0))
  const completed = sum(figures.map((each) => each.completed))
  // How many results were scored in each week, the divisor for the chart of averages: 240 points
  // over 3 results draw 80. A week with none is left out there instead of dividing by zero, so
  // that chart can have fewer than twelve points.
  const scores = byWeek('scored')
  const rows = assessments
    .flatMap((assessment) => {
      // An assessment without a row of figures is left out. This happens before the slice, so the
      // six places go to assessments that have something to show, and the order of the assessments
      // is kept.
      const found = figures.find(({ assessment_id }) => assessment_id === assessment.id)
      return found ? [healthOf(assessment, found)] : []
    })
    .slice(0, 6)

  // A failed reload leaves the page standing as long as earlier counts are at hand.
  if (counts.error && !counts.data)
    return <LoadFailure error={counts.error} onRetry={counts.refetch} />
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          {counts.data?.to_review || counts.data?.to_grade
            ? `${plural(counts.data.to_review, 'result')} to look at, ${plural(counts.data.to_grade, 'answer')} to grade.`
            : 'Everything is looked at.'}
        </p>
        <CommandButton
          variant="default"
          className="ml-auto"
          command={{
            id: 'assessment.add',
            label: 'New assessment',
            icon: Plus,
            // Opens the builder without an id, for a new assessment.
            run: () => open('assessment-builder'),
          }}
        />
      </Toolbar>
      {!isDismissed && counts.data && (
        <Onboarding counts={counts.data} onOpen={open} onDismiss={() => dismiss(true)} />
      )}
      <div className="@container shrink-0">
        <div className="grid @2xl:grid-cols-4 grid-cols-2 gap-3">
          <KpiCard
            label="Active assessments"
            value={counts.data?.assessments ?? 0}
            icon={ClipboardList}
          />
          <KpiCard
            label="Candidates"
            value={people}
            icon={Users}
            sparkData={byWeek('candidates')}
          />
          <KpiCard
            label="Completed"
            value={completed}
            icon={ClipboardCheck}
            sparkData={byWeek('completed')}
          />
          <KpiCard
            label="Average score"
            value={average ?? 0}
            formattedValue={average === null ? 'No data' : `${figure(average, 1)}%`}
            exact
            icon={Target}
            sparkData={byWeek('points').flatMap((points, i) =>
              scores[i] ? [points / scores[i]!] : [],
            )}
          />
        </div>
      </div>
      <div className="@container">
        <div className="grid @3xl:grid-cols-2 items-start gap-3">
          <Card className="flex flex-col gap-4">
            <h2 className="font-medium">Assessment health</h2>
            {rows.length > 0 ? (
              rows.map((row) => (
                <AssessmentHealth
                  key={row.id}
                  {...row}
                  onOpen={() => open(`assessments/${row.id}`)}
                />
              ))
            ) : (
              <EmptyHint
                icon={ClipboardList}
                title="Nobody was invited yet"
                hint="Here stands how far people get, and how they do."
              />
            )}
          </Card>
          <Card className="flex flex-col gap-4">
            <div className="flex items-center justify-between">
              <h2 className="font-medium">Latest</h2>
              <Button variant="ghost" size="sm" onClick={() => open('audit-trail')}>
                All
              </Button>
            </div>
            <div className="max-h-96 overflow-y-auto">
              <History
                of={{ app: 'examora', workspaceId }}
                words={words}
                write={(field, value) =>
                  field === 'status' ? lookOf(candidateStatuses, String(value)).label : undefined
                }
                onOpen={({ record_table, record_id }) =>
                  open(placeOf[record_table ?? '']?.(record_id ?? '') ?? 'invitations')
                }
              />
            </div>
          </Card>
        </div>
      </div>
    </>
  )
}
