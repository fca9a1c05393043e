/*
 * Asks a model on demand what it makes of a deal, and shows its summary, next steps and risks. A
 * click sends the deal with its stages and activities as a dealSummary, and the answer is kept
 * under the deal’s id outside the component. That is why an answer can be shown again after the
 * panel was closed, without another call.
 */
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { recentAnswers } from '#core/ai/recentAnswers.ts'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { type AnswerOf, callFunction } from '#core/data/functions.ts'
import { intoView } from '#core/ui/intoView.ts'
import type { Activity, Deal, Stage } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { dealSummary } from './dealSummary.ts'

const kept = recentAnswers<AnswerOf<'dealwright-deal-insights'>>()

interface DealInsightsProps {
  deal: Deal
  stages: readonly Stage[]
  activities: readonly Activity[]
}

/** Where a deal stands in a model's eyes. Nothing without a model. */
export function DealInsights({ deal, stages, activities }: DealInsightsProps) {
  const { workspaceId = '' } = useCrm()
  const isReady = useAiReady()
  const looking = useAiCall(
    (_: undefined, signal) =>
      callFunction(
        'dealwright-deal-insights',
        { workspaceId, deal: dealSummary(deal, stages, activities) },
        signal,
      ),
    (answer) => kept.keep(deal.id, answer),
  )
  // Stands below the hooks, since React needs the same hooks in the same order on each render.
  if (!isReady) return null
  // The result of this call goes before a kept one. Only a fresh result gets the intoView ref
  // below, so a kept answer appears without it.
  const insights = (looking.result ?? kept.find(deal.id))?.insights
  return (
    <section className="flex flex-col gap-2 pt-5">
      <AiButton
        variant="outline"
        size="sm"
        className="w-fit"
        call={looking}
        onClick={() => looking.run(undefined)}
      >
        {insights ? 'Look again' : 'What do you make of it?'}
      </AiButton>
      <AiNotice call={looking} />
      {insights && (
        <div ref={looking.result && intoView} className="flex flex-col gap-2">
          <p>{insights.summary}</p>
          <InsightList title="Next steps" lines={insights.nextSteps} />
          <InsightList title="Risks" lines={insights.risks} />
        </div>
      )}
    </section>
  )
}

/**
 * An empty list yields false, which React draws as nothing, so no heading stands alone.
 */
const InsightList = ({ title, lines }: { title: string; lines: readonly string[] }) =>
  lines.length > 0 && (
    <div>
      <h4 className="font-medium">{title}</h4>
      <ul className="list-disc pl-5">
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </div>
  )
