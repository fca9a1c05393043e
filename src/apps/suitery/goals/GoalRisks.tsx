/*
 * Shows the goals that need attention, from two sources: goalRisks works them out from the goals
 * on each render, and the AI adds its own when asked. Both are brought into the same shape, so
 * that one RiskList can draw them. A second AI call sums up the same goals as a weekly digest. The
 * AI results stand above the computed list and do not change it.
 */
import { ShieldCheck } from 'lucide-react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { localToday } from '#lib/day.ts'
import { type GoalRisk, goalRisks } from '#lib/organizations/goals.ts'
import { CycleSelector } from './CycleSelector.tsx'
import { Lines } from './GoalAnalysis.tsx'
import { summaryOf, useGoalAI } from './goalAi.ts'
import { goalRiskLooks, riskSeverityStyles } from './goalLooks.ts'
import { useGoalPlace } from './useGoalPlace.ts'

/**
 * What a computed risk and one from the AI have in common. The goal itself is left out, since the
 * model refers to it by id only; the title is looked up before drawing.
 */
interface Shown extends Pick<GoalRisk, 'kind' | 'severity' | 'reason'> {
  /**
   * Tells rows apart within one list: goal and kind for computed risks, the position in the answer
   * for those of the AI.
   */
  key: string
  title: string
}

/** What is about to go wrong, from what the goals themselves show; the AI can look as well. */
export default function GoalRisks() {
  const place = useGoalPlace()
  const { goals, state } = place
  const looking = useGoalAI<'risk_detection'>()
  const summing = useGoalAI<'weekly_digest'>()
  const digest = summing.result
  const { open } = useFrame()
  const risks = goalRisks(goals, new Date(), localToday())
  // Sent with both AI calls. Only the first 200 objectives are described, which bounds the size of
  // the request: of 250, the last 50 are not seen by the AI, while the computed list still covers
  // them.
  const subject = {
    goals: goals.slice(0, 200).map((goal) => summaryOf(goal, state)),
    org_name: state.organization?.name ?? '',
  }
  // Holds objectives and key results alike, so a risk about either finds its title. It is built
  // from the goals selected now, so an AI risk about a goal outside the selection is dropped as
  // well.
  const titles = new Map(
    goals.flatMap((goal) => [goal, ...goal.key_results]).map(({ id, title }) => [id, title]),
  )
  // A model names goals that don't exist, too.
  const found = looking.result?.risks.flatMap((risk, i): Shown[] => {
    const title = titles.get(risk.goal_id)
    // An empty array drops the risk and a one-element array keeps it, so filtering and mapping
    // happen in one pass. The test is for undefined, so a goal with an empty title would stay.
    // Keys are positions before the filtering: if the second of three risks is unknown, 0 and 2
    // remain. Before any answer the whole result is undefined and no section appears, whereas an
    // empty list shows the sentence about no further risks.
    return title === undefined ? [] : [{ ...risk, key: String(i), title }]
  })
  return (
    <>
      <Toolbar>
        <CycleSelector place={place} />
        {goals.length > 0 && (
          <div className="ml-auto flex gap-2">
            <AiButton
              variant="outline"
              call={looking}
              onClick={() => looking.run({ action: 'risk_detection', ...subject })}
            >
              Look with AI
            </AiButton>
            <AiButton
              variant="outline"
              call={summing}
              onClick={() => summing.run({ action: 'weekly_digest', ...subject })}
            >
              Weekly digest
            </AiButton>
          </div>
        )}
      </Toolbar>
      {digest && (
        <Card className="flex flex-col gap-3">
          <h2 className="font-semibold text-base">{digest.headline}</h2>
          <p>{digest.summary}</p>
          <Lines title="Went well" sign="✅" lines={digest.wins} />
          <Lines title="Needs care" sign="⚠️" lines={digest.concerns} />
          <Lines title="Next" sign="→" lines={digest.next_steps} />
        </Card>
      )}
      {found && (
        <Section title="Found by AI">
          {found.length ? <RiskList risks={found} /> : <p>The AI sees no further risks.</p>}
        </Section>
      )}
      <QueryView query={place.query} isEmpty={() => false} failure="The goals could not be loaded.">
        {() =>
          risks.length === 0 ? (
            <EmptyState
              icon={ShieldCheck}
              title="Nothing needs attention"
              description="Goals without an owner, a check-in or enough progress appear here."
              actionLabel="See the goals"
              onAction={() => open('goals/list')}
            />
          ) : (
            <RiskList
              risks={risks.map((risk) => ({
                ...risk,
                key: `${risk.goal.id} ${risk.kind}`,
                title: risk.goal.title,
              }))}
            />
          )
        }
      </QueryView>
    </>
  )
}

const RiskList = ({ risks }: { risks: readonly Shown[] }) => (
  <Card className="divide-y p-0">
    {risks.map(({ key, title, kind, severity, reason }) => {
      // Each kind of risk needs an entry in goalRiskLooks, because destructuring a missing one
      // throws and takes the whole list down with it. A new kind has to be added there first.
      const { icon: Icon, label } = goalRiskLooks[kind]
      return (
        <div key={key} className="flex items-start gap-3 px-4 py-2.5">
          <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
          <div className="min-w-0 flex-1">
            <p className="font-medium">{title}</p>
            <p className="text-muted-foreground">
              {label}. {reason}
            </p>
          </div>
          <Badge tone={riskSeverityStyles[severity]} className="capitalize">
            {severity}
          </Badge>
        </div>
      )
    })}
  </Card>
)
