/*
 * Loads one result by its id and shows its score, verdict, sections, written summary and answers.
 * The outer component handles the states of the query, including a row that isn't there, and hands
 * the inner one a result that is certain to exist. Actions such as marking as reviewed or keeping
 * a summary write to the record instead of to local state, and the view reads both back from the
 * result it is given.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, Copy, Printer, UserRound } from 'lucide-react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { gradeForPercentage, resultReport, sectionsOf } from '#lib/assessments/results.ts'
import { useExamoraAI } from '../parts/useExamoraAI.ts'
import { type AssessmentResult, keepSummary, markReviewed } from '../records/results.ts'
import { AnswerSheet } from './AnswerSheet.tsx'

/**
 * Builds the query options for one result. The id is part of the key, so different results are
 * cached apart.
 */
const oneResult = (id: string) =>
  tableQuery({
    key: ['examora-result', id],
    tables: ['examora_results'],
    // With maybeSingle, no matching row gives null instead of an error. A result that can't be
    // found thus ends in the explanation below, not in a failure message.
    read: async () =>
      dataOf(await supabase.from('examora_results').select('*').eq('id', id).maybeSingle()),
  })

/**
 * The id must be that of the result itself, not of the candidate or the invitation.
 */
export function ResultDetail({ id }: { id: string }) {
  const query = useQuery(oneResult(id))
  // Null is treated as empty. The check in the child function also narrows the type, so that Shown
  // needn't deal with null.
  return (
    <QueryView
      query={query}
      isEmpty={(result) => result === null}
      empty={
        <p className="text-muted-foreground">
          This result no longer exists, or one of its answers waits to be graded anew.
        </p>
      }
    >
      {(result) => result && <Shown result={result} />}
    </QueryView>
  )
}

/**
 * Draws a loaded result. It keeps no state with useState, so what it shows of the record follows
 * the result passed in.
 */
function Shown({ result }: { result: AssessmentResult }) {
  const { id, percentage, passed, ai_summary, reviewed_by } = result
  const { open } = useFrame()
  const { moment, figure } = useNotation()
  // When the model's text comes, it is stored with the result. Nothing here holds the text, so the
  // paragraph shows it once the result arrives with ai_summary filled. The call itself sends just
  // the result id, not the figures.
  const call = useExamoraAI('summarize_result', ({ text }) => void keepSummary(id, text))
  // Used for the bars, and for the remark about weights, which needs more than one section to make
  // sense.
  const sections = sectionsOf(result.section_scores)
  // Checked against null and not for truthiness, because 0 percent is a score and has a grade.
  // Without a percentage the grade and its colour are left out.
  const grade = percentage === null ? undefined : gradeForPercentage(percentage)
  // In print, the toolbar hides its buttons but keeps the candidate's name, the assessment and the
  // time, so the page still says whose result it is. The verdict badge is left out when passed is
  // null, since null means neither passed nor failed.
  return (
    <>
      <Toolbar className="print:[&_button]:hidden">
        <span className="min-w-0">
          <h1 className="truncate font-semibold text-lg">{result.candidate_name}</h1>
          <span className="text-muted-foreground">
            {result.assessment_title} · {moment(result.completed_at)}
          </span>
        </span>
        <CommandButton
          className="sm:ml-auto"
          variant="outline"
          command={{
            id: 'result.candidate',
            label: 'Candidate',
            icon: UserRound,
            run: () => open(`candidates/${result.candidate_id}`),
          }}
        />
        <CommandButton
          variant="outline"
          command={{
            id: 'result.copy',
            label: 'Copy report',
            icon: Copy,
            // The report is made at the click, from the result as it is then shown.
            run: () => copyText(resultReport(result), 'Report copied to clipboard'),
          }}
        />
        <CommandButton
          variant="outline"
          command={{ id: 'result.print', label: 'Print', icon: Printer, run: () => print() }}
        />
        <CommandButton
          variant={reviewed_by ? 'outline' : 'default'}
          command={{
            id: 'result.review',
            label: reviewed_by ? 'Reviewed' : 'Mark as reviewed',
            icon: CircleCheck,
            // Works as a switch: without a reviewer it passes true, and with one it passes false,
            // which takes the mark back.
            run: () => markReviewed(id, !reviewed_by),
          }}
        />
      </Toolbar>
      <div className="@container">
        <div className="grid @3xl:grid-cols-2 items-start gap-3">
          <Card className="flex flex-col gap-3">
            <p className="flex items-baseline gap-3">
              <span className="font-semibold text-3xl tabular-nums">
                {percentage === null ? 'No score' : `${figure(percentage)}%`}
              </span>
              {grade && (
                <span style={{ color: grade.color }}>
                  {grade.letter} · {grade.label}
                </span>
              )}
              {passed !== null && (
                <Badge tone={passed ? 'success' : 'destructive'} className="ml-auto">
                  {passed ? 'Passed' : 'Failed'}
                </Badge>
              )}
            </p>
            <p className="text-muted-foreground">
              {figure(result.total_score)} of {figure(result.max_score)} points
              {sections.length > 1 && ', each test by its weight'}
            </p>
            {sections.map(({ name, score }) => (
              <div key={name} className="grid grid-cols-[1fr_8rem_3rem] items-center gap-3">
                <span className="truncate">{name}</span>
                <Bar fraction={score / 100} />
                <span className="text-right tabular-nums">{Math.round(score)}%</span>
              </div>
            ))}
          </Card>
          <Card className="flex flex-col items-start gap-3">
            <h2 className="font-medium">Summary</h2>
            <p className="whitespace-pre-wrap">
              {ai_summary ?? (
                <span className="text-muted-foreground">
                  A model can sum up what the figures show. It learns neither name nor address.
                </span>
              )}
            </p>
            <AiNotice call={call} />
            <AiButton call={call} variant="outline" onClick={() => call.run({ resultId: id })}>
              {ai_summary ? 'Write it anew' : 'Sum up'}
            </AiButton>
          </Card>
        </div>
      </div>
      <AnswerSheet invitationId={result.invitation_id} />
    </>
  )
}
