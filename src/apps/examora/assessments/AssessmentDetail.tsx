/*
 * Shows one assessment in full and offers what can be done with it. The assessment comes from the
 * workspace's list; its gaps, figures, score spread and tests come from queries of their own, so
 * each part of the page has a fallback for data that is not there. The gaps and the status
 * together decide whether Invite is available. Commands either open another view, change the
 * record through the functions of `records/assessments.ts`, or set the local flag that mounts the
 * invite dialog. The menu ends with the commands that the list offers for a row as well.
 */
import { Eye, GraduationCap, Pencil, RefreshCw, Send } from 'lucide-react'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { CopyField } from '#core/programs/CopyField.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import InvitationManager from '../invitations/InvitationManager.tsx'
import { InviteDialog } from '../invitations/InviteDialog.tsx'
import { useExamora } from '../parts/useExamora.ts'
import {
  type Assessment,
  partsOf,
  practise,
  scoreAgain,
  useExamoraAssessments,
  useGaps,
} from '../records/assessments.ts'
import { useAssessmentFigures, useSpread } from '../records/figures.ts'
import { useExamoraTests } from '../records/tests.ts'
import { assessmentCommands, assessmentStatuses } from './AssessmentList.tsx'

/**
 * Looks the id up in the workspace's list instead of asking for a single record. An id that the
 * loaded list does not hold, such as that of a deleted assessment, ends in a sentence instead of
 * an error.
 */
export function AssessmentDetail({ id }: { id: string }) {
  const { workspaceId } = useExamora()
  const { query } = useExamoraAssessments(workspaceId)
  return (
    <QueryView query={query}>
      {(rows) => {
        const assessment = rows.find((row) => row.id === id)
        return assessment ? (
          <Shown assessment={assessment} />
        ) : (
          <p className="text-muted-foreground">This assessment no longer exists.</p>
        )
      }}
    </QueryView>
  )
}

/**
 * Kept apart from the lookup so that its hooks run only once there is an assessment: hooks may not
 * stand behind a condition, but a whole component may.
 */
function Shown({ assessment }: { assessment: Assessment }) {
  const { id, title, description, status, practice_code } = assessment
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { figure } = useNotation()
  const { tests } = useExamoraTests(workspaceId)
  // An empty list stands in until there is an answer, so `gaps.length` can be asked at once. A
  // single gap is enough to show the notice and to make Invite unavailable, whatever the status
  // is.
  const { data: gaps = [] } = useGaps(id)
  // Undefined while the figures are read and also when they hold no entry for this assessment.
  // Every use below therefore falls back to 0, to an empty detail or to showing nothing.
  const figures = useAssessmentFigures(workspaceId).data?.find((each) => each.assessment_id === id)
  // The average and the median are compared with `== null`, so that a real 0 is still shown as a
  // percentage. The pass rate asks for a `count` above zero first, which avoids dividing by zero:
  // 7 passed of 9 gives 77.8 and shows as 78%. In the chart, bucket 0 is named 0-10, bucket 1 is
  // 11-20 and bucket 9 is 91-100, so the buckets have to come in rising order.
  const spread = useSpread(workspaceId, id).data
  const [isInviting, setInviting] = useState(false)
  const parts = partsOf(assessment)
  // A time limit of its own wins over the tests' durations, even if it is 0, because `??` passes
  // over null and undefined only. Without one the durations are added up: tests of 30 and 45
  // minutes give 75, and a part whose test is not found adds 0.
  const minutes =
    assessment.time_limit ??
    parts.reduce(
      (total, part) =>
        total + (tests.find((test) => test.id === part.test_id)?.duration_minutes ?? 0),
      0,
    )
  // The `!` holds only as long as every status a record can have is a key of `assessmentStatuses`.
  // With an unknown one, taking the label out of undefined would throw and the page would not be
  // drawn.
  const { label, tone } = assessmentStatuses[status]!
  return (
    <>
      <Toolbar>
        <h1 className="truncate font-semibold text-lg">{title}</h1>
        <StatusBadge tone={tone}>{label}</StatusBadge>
        {description && <p className="truncate text-muted-foreground">{description}</p>}
        <CommandButton
          className="sm:ml-auto"
          variant="outline"
          command={{
            id: 'assessment.preview',
            label: 'Preview',
            icon: Eye,
            run: () => open(`test-portal/${id}`),
          }}
        />
        <CommandButton
          variant="outline"
          command={{
            id: 'assessment.edit',
            label: 'Edit',
            icon: Pencil,
            run: () => open(`assessment-builder/${id}`),
          }}
        />
        <CommandButton
          variant="default"
          command={{
            id: 'assessment.invite',
            label: 'Invite',
            icon: Send,
            available: gaps.length === 0 && status !== 'closed' && status !== 'archived',
            run: () => setInviting(true),
          }}
        />
        <CommandMenu
          label="More"
          commands={[
            {
              id: 'assessment.score',
              label: 'Score again…',
              icon: RefreshCw,
              available: (figures?.completed ?? 0) > 0,
              // Scoring again touches the results of everybody who has completed the assessment,
              // so nothing is sent before the question is answered with yes. The command asks for
              // at least one completed result, since without one there is nothing to score.
              run: async () => {
                const isSure = await confirm({
                  title: 'Score all results again?',
                  description:
                    'Right answers that were mended in the test count from now on, also for those who have taken it. Questions, points and weights stay as people had them, and a question that was worded anew keeps the answer that was right then.',
                  confirmLabel: 'Score again',
                })
                if (isSure) await scoreAgain(id)
              },
            },
            {
              id: 'assessment.practice',
              label: practice_code ? 'End the practice' : 'Open to practise',
              icon: GraduationCap,
              // Passes the opposite of the present state: with a practice code it sends false and
              // ends the practice, without one it sends true. The label above makes the same
              // choice, so the two must change together.
              run: () => practise(id, !practice_code),
            },
            ...assessmentCommands(assessment),
          ]}
        />
      </Toolbar>
      {gaps.length > 0 && (
        <Notice tone="warning" title="Nobody can be invited yet">
          <ul>
            {gaps.map((gap) => (
              <li key={gap}>{gap}</li>
            ))}
          </ul>
        </Notice>
      )}
      {practice_code && (
        <Notice title="Whoever has this link can practise. Nothing of it is stored.">
          <CopyField
            label="Link to practise"
            value={publicLink(`/quiz/practice/${practice_code}`)}
          />
        </Notice>
      )}
      <FigureRow>
        <Figure label="Invited" value={figure(figures?.invited ?? 0)} />
        <Figure
          label="Completed"
          value={figure(figures?.completed ?? 0)}
          detail={
            figures?.running ? `${plural(figures.running, 'person', 'people')} at it now` : ''
          }
        />
        <Figure
          label="Average"
          value={spread?.average == null ? 'No data' : `${figure(spread.average, 1)}%`}
          detail={spread?.p50 == null ? '' : `Half of them reached ${figure(spread.p50, 1)}%`}
        />
        <Figure
          label="Passed"
          value={spread?.count ? `${Math.round((100 * spread.passed) / spread.count)}%` : 'No data'}
          detail={`Now from ${figure(assessment.passing_score)}% on`}
        />
      </FigureRow>
      <div className="@container">
        <div className="grid @3xl:grid-cols-2 items-start gap-3">
          <Card>
            <h2 className="mb-3 font-medium">
              {plural(parts.length, 'test')}, {plural(minutes, 'minute')}
            </h2>
            <ol className="flex flex-col divide-y">
              {parts.map(({ test_id, weight }) => {
                // A part keeps the id of its test even if no such test is found. Its row then
                // stays in the list with its weight, but the button is disabled, since there is
                // nothing to open, and the number of questions is left out.
                const test = tests.find((each) => each.id === test_id)
                return (
                  <li key={test_id} className="flex items-center gap-3 py-2">
                    <button
                      type="button"
                      disabled={!test}
                      onClick={() => open(`test-builder/${test_id}`)}
                      className="min-w-0 truncate enabled:hover:underline"
                    >
                      {test?.title ?? 'Deleted test'}
                    </button>
                    <span className="ml-auto shrink-0 text-muted-foreground tabular-nums">
                      {test && plural(test.question_count, 'question')} · weight {weight}
                    </span>
                  </li>
                )
              })}
            </ol>
          </Card>
          {spread && spread.count > 0 && (
            <ChartCard
              title="Scores"
              kind="bar"
              xKey="band"
              data={spread.buckets.map((people, i) => ({
                band: i === 0 ? '0-10' : `${i * 10 + 1}-${i * 10 + 10}`,
                people,
              }))}
              series={[{ key: 'people', label: 'People' }]}
              hideLegend
            />
          )}
        </div>
      </div>
      {figures && figures.invited > 0 && <InvitationManager assessmentId={id} />}
      {isInviting && <InviteDialog assessmentId={id} onClose={() => setInviting(false)} />}
    </>
  )
}
