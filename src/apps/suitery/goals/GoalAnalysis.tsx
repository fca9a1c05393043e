/*
 * Asks the AI about one goal, on request, and shows the answers as cards in a dialog. Two
 * independent questions share the same summary of the goal: how well it is worded and how it is
 * progressing. Nothing is sent on opening; a button starts its call, and the card appears once
 * that call has a result. The lookup tables turn the words of an answer into colours and icons,
 * with a fallback for words they do not hold.
 */
import { Gauge, TrendingDown, TrendingUp, Waves } from 'lucide-react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { type GoalAnswer, qualityDimensions } from '#lib/organizations/goalAi.ts'
import { capitalize } from '#lib/text.ts'
import type { Goal } from '../records/goals.ts'
import type { OrganizationState } from '../records/organization.ts'
import { summaryOf, useGoalAI } from './goalAi.ts'

interface GoalAnalysisProps {
  goal: Goal
  state: OrganizationState
  onClose: () => void
}

/** What the AI makes of a goal: how well it is put, and how it is getting on. */
export function GoalAnalysis({ goal, state, onClose }: GoalAnalysisProps) {
  // Two separate calls, so that each button has its own state and asking one question leaves the
  // other's card in place.
  const quality = useGoalAI<'goal_quality'>()
  const progress = useGoalAI<'progress_analysis'>()
  // The base of both requests. The progress request adds the last check-in and the confidence by
  // conditional spreads, so a goal without them sends no such keys at all rather than `null`.
  const summary = summaryOf(goal, state)
  return (
    <Dialog isAdaptive open onOpenChange={onClose} title="Analyze with AI" description={goal.title}>
      <DialogBody className="gap-4 pb-5">
        <div className="flex gap-2">
          <AiButton
            variant="outline"
            call={quality}
            onClick={() => quality.run({ action: 'goal_quality', goal: summary })}
          >
            How well is it put?
          </AiButton>
          <AiButton
            variant="outline"
            call={progress}
            onClick={() =>
              progress.run({
                action: 'progress_analysis',
                goal: {
                  ...summary,
                  ...(goal.last_checkin_at && { last_checkin_date: goal.last_checkin_at }),
                  ...(goal.confidence && { confidence: goal.confidence }),
                },
              })
            }
          >
            How is it getting on?
          </AiButton>
        </div>
        {quality.result && <GoalQualityCard answer={quality.result} />}
        {progress.result && <ProgressAnalysisCard answer={progress.result} />}
      </DialogBody>
    </Dialog>
  )
}

function GoalQualityCard({ answer }: { answer: GoalAnswer<'goal_quality'> }) {
  // The overall score is out of 5. A score of 4 gives 80 and is still drawn as success, 3 gives 60
  // and is a warning, and 2.5 gives 50 and is drawn as destructive.
  const percent = (answer.overall_score / 5) * 100
  const ink = percent >= 80 ? 'text-success' : percent >= 60 ? 'text-warning' : 'text-destructive'
  return (
    <section className="flex flex-col gap-3 rounded-lg border p-4">
      <h3 className="flex justify-between font-medium">
        OKR Quality Score
        <span className={ink}>{writeFigure(answer.overall_score, 1)}/5</span>
      </h3>
      <div className="grid grid-cols-5 gap-3 text-center text-xs">
        {Object.entries(qualityDimensions).map(([key, label]) => {
          // `Object.entries` types its keys as plain strings, so the cast restores the link
          // between a dimension and its score. The order and the labels come from
          // `qualityDimensions`, not from the answer. The bar takes a fraction, so a score of 4
          // fills 4 / 5 = 0.8 of it.
          const score = answer.scores[key as keyof typeof answer.scores]
          return (
            <div key={key}>
              <span className="block truncate">{label}</span>
              <Bar fraction={score / 5} className="my-1" />
              <span className="tabular-nums">{score}</span>
            </div>
          )
        })}
      </div>
      <Lines title="Suggestions" sign="•" lines={answer.suggestions} />
    </section>
  )
}

/**
 * Typed with `undefined` because an assessment may have no entry, in which case the badge gets no
 * tone. The badge text comes from the same key with its first underscore replaced, so
 * 'needs_attention' reads "NEEDS ATTENTION"; a key with two underscores would keep the second.
 */
const assessmentTones: Record<string, Tone | undefined> = {
  on_track: 'success',
  ahead: 'success',
  needs_attention: 'warning',
  behind: 'warning',
  at_risk: 'destructive',
}
const trendIcons = {
  accelerating: TrendingUp,
  slowing: TrendingDown,
  stalled: Waves,
  steady: Gauge,
}

function ProgressAnalysisCard({ answer }: { answer: GoalAnswer<'progress_analysis'> }) {
  // A trend that the table does not hold falls back to the icon for a steady pace, since rendering
  // an undefined component would throw.
  const Trend = trendIcons[answer.velocity_trend] ?? Gauge
  return (
    <section className="flex flex-col gap-3 rounded-lg border p-4">
      <h3 className="font-medium">AI Progress Analysis</h3>
      <p className="flex flex-wrap items-center gap-3">
        <Badge tone={assessmentTones[answer.status_assessment]}>
          {answer.status_assessment.toUpperCase().replace('_', ' ')}
        </Badge>
        <span className="flex items-center gap-1">
          <Trend aria-hidden className="size-4" /> {capitalize(answer.velocity_trend)}
        </span>
        {answer.estimated_completion && (
          <span className="text-muted-foreground">
            Est. completion: {answer.estimated_completion}
          </span>
        )}
      </p>
      <Lines title="Insights" sign="💡" lines={answer.insights} />
      <Lines title="Recommendations" sign="→" lines={answer.recommendations} />
    </section>
  )
}

/**
 * A titled list that vanishes with its heading when there are no lines, so callers can pass an
 * empty list without checking. The text of a line is also its React key, so the lines of one list
 * are expected to differ.
 */
export function Lines({ title, sign, lines }: { title: string; sign: string; lines: string[] }) {
  if (lines.length === 0) return null
  return (
    <div>
      <h4 className="mb-1 font-medium">{title}</h4>
      <ul className="flex flex-col gap-1">
        {lines.map((line) => (
          <li key={line} className="flex gap-2">
            <span aria-hidden>{sign}</span> {line}
          </li>
        ))}
      </ul>
    </div>
  )
}
