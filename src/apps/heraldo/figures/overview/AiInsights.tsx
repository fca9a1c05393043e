/*
 * Turns the settled results of the campaigns into a short text, sends it to heraldo-ai as the
 * insights task and draws the answer as a list of advice. The button starts the call, so opening
 * the screen asks for nothing. AiNotice gets the error together with the way to ask again. Until
 * an answer with insights is there, a paragraph stands in its place.
 */
import { Lightbulb, Target, TrendingUp, TriangleAlert } from 'lucide-react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { sumCounts } from '#lib/marketing/rates.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useSettledResults } from '../parts/figureQueries.ts'
import { useCountsOpens } from '../parts/pieces.tsx'

/**
 * The type of a finding picks only its icon; the colour follows severity, which AdviceList takes
 * as kind.
 */
const icons = {
  anomaly: TriangleAlert,
  recommendation: Lightbulb,
  trend: TrendingUp,
  optimization: Target,
}

/** What an AI makes of the campaigns' figures, when somebody asks it. */
export default function AiInsights() {
  const { workspaceId, canEdit } = useMarketing()
  const { data: results } = useSettledResults()
  const countsOpens = useCountsOpens()
  const asked = useAiCall(async (_: undefined, signal) => {
    // Results come newest first, so these are the latest 30, while the sums below cover all of
    // them.
    const lines = (results ?? []).slice(0, 30).map((each) => {
      const { name, subject, sent_at, sent, bounceRate, unsubscribeRate } = each
      // Where nobody counts them, 0% would be taken for a failure.
      const read = countsOpens ? `opened ${each.openRate}%, clicked ${each.clickRate}%, ` : ''
      // The moment is cut to the minute, and a campaign without sent_at reads as "now".
      return `${sent_at?.slice(0, 16) ?? 'now'} | ${name} | "${subject ?? ''}" | sent ${sent}, ${read}bounced ${bounceRate}%, left ${unsubscribeRate}%`
    })
    // Opened and clicked are taken out of the sums and put back only where opens are counted, so
    // the JSON carries no misleading zeros either.
    const { opened, clicked, ...sums } = sumCounts(results ?? [])
    const all = countsOpens ? { ...sums, opened, clicked } : sums
    const text = [`All: ${JSON.stringify(all)}`, ...lines].join('\n')
    return callFunction(
      'heraldo-ai',
      { workspace_id: workspaceId ?? '', task: 'insights', text },
      signal,
    )
  })
  const cards =
    asked.result && 'insights' in asked.result.result ? asked.result.result.insights : undefined
  return (
    <>
      <Toolbar>
        <AiButton
          call={asked}
          disabled={!canEdit || !results?.length}
          onClick={() => asked.run(undefined)}
        >
          Refresh
        </AiButton>
      </Toolbar>
      <AiNotice error={asked.error} onRetry={asked.again} />
      {cards ? (
        <AdviceList
          advice={cards.map(({ type, severity, title, text }) => ({
            kind: severity,
            icon: icons[type],
            title,
            text,
          }))}
        />
      ) : (
        <p className="max-w-prose text-muted-foreground">
          {results && results.length === 0
            ? 'There is nothing to analyze before the first newsletter went out.'
            : "Click 'Refresh' to generate an AI-powered analysis of your campaign performance. The AI will analyze your open rates, click rates, subscriber growth, and provide actionable recommendations."}
        </p>
      )}
    </>
  )
}
