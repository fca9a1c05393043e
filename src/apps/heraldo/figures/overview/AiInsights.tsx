import { useMutation } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { sumCounts } from '#lib/marketing/rates.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useSettledResults } from '../parts/figureQueries.ts'

/** What an AI makes of the campaigns' figures, when somebody asks it. */
export default function AiInsights() {
  const { workspaceId, canEdit } = useMarketing()
  const { data: results } = useSettledResults()
  const asked = useMutation({
    mutationFn: async () => {
      const lines = (results ?? [])
        .slice(0, 30)
        .map(
          ({ name, subject, sent_at, sent, openRate, clickRate, bounceRate, unsubscribeRate }) =>
            `${sent_at?.slice(0, 16) ?? 'now'} | ${name} | "${subject ?? ''}" | sent ${sent}, opened ${openRate}%, clicked ${clickRate}%, bounced ${bounceRate}%, left ${unsubscribeRate}%`,
        )
      const all = sumCounts(results ?? [])
      const text = [`All: ${JSON.stringify(all)}`, ...lines].join('\n')
      return callFunction('heraldo-ai', { workspace_id: workspaceId ?? '', task: 'insights', text })
    },
  })
  const cards =
    asked.data && 'insights' in asked.data.result ? asked.data.result.insights : undefined
  return (
    <>
      <Toolbar>
        <Button
          disabled={!canEdit || asked.isPending || !results?.length}
          onClick={() => asked.mutate()}
        >
          {asked.isPending ? <Spinner /> : <Sparkles aria-hidden />} Refresh
        </Button>
      </Toolbar>
      {asked.error && <Notice tone="destructive">{asked.error.message}</Notice>}
      {cards ? (
        <AdviceList
          advice={cards.map(({ severity, title, text }) => ({ kind: severity, title, text }))}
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
