import { useQuery } from '@tanstack/react-query'
import { Lightbulb, Telescope, TrendingUp, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { Section } from '#core/ui/Page.tsx'
import { readObject } from '#lib/read.ts'
import { periodOf } from '#lib/signing/periods.ts'
import { figuresQuery } from '../records/figures.ts'
import {
  type AnalyticsInsight,
  buildInsightPrompt,
  buildRuleInsights,
  parseAiInsights,
} from './insights.ts'
import type { SigningAnalytics } from './signingAnalytics.ts'

const looks: Record<AnalyticsInsight['type'], { icon: typeof TrendingUp; ink: string }> = {
  positive: { icon: TrendingUp, ink: 'text-success' },
  warning: { icon: TriangleAlert, ink: 'text-warning' },
  suggestion: { icon: Lightbulb, ink: 'text-primary' },
  prediction: { icon: Telescope, ink: 'text-violet-600 dark:text-violet-400' },
}

interface InsightListProps {
  figures: SigningAnalytics
  workspaceId: string
}

/** What the figures mean, by fixed rules or, when asked, by the AI. */
export function InsightList({ figures, workspaceId }: InsightListProps) {
  const asking = useAiCall(async (asked: SigningAnalytics, signal) => {
    const payload = { workspaceId, prompt: buildInsightPrompt(asked) }
    const answer = await callFunction('inkseal-ai', { action: 'insights', payload }, signal)
    return { insights: parseAiInsights(readObject(answer).result, asked) }
  })
  // What is expected of a month follows from a month, whatever period is shown.
  const [month] = useState(() => periodOf('30d', new Date()))
  const { data: lately } = useQuery(figuresQuery(workspaceId, month))
  const rules = buildRuleInsights({ ...figures, total: lately?.made ?? figures.total }).filter(
    ({ type }) => type !== 'prediction' || lately,
  )
  // Another period has other figures.
  const insights = asking.asked === figures ? asking.result!.insights : rules
  return (
    <Section
      title="Insights"
      actions={
        <AiButton size="sm" variant="outline" call={asking} onClick={() => asking.run(figures)}>
          Ask the AI
        </AiButton>
      }
    >
      <AiNotice call={asking}>These insights come from fixed rules.</AiNotice>
      <ul
        aria-busy={asking.isRunning}
        className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,19rem),1fr))] gap-3"
      >
        {insights.map(({ type, title, description, metric }) => {
          const { icon: InsightIcon, ink } = looks[type]
          return (
            <li key={title} className="flex gap-3 rounded-lg border bg-card p-3">
              <InsightIcon aria-label={type} className={`mt-0.5 size-4 shrink-0 ${ink}`} />
              <div className="min-w-0 flex-1">
                <p className="flex justify-between gap-3 font-medium">
                  {title}
                  {metric && <span className={`shrink-0 tabular-nums ${ink}`}>{metric}</span>}
                </p>
                {description !== title && <p className="text-muted-foreground">{description}</p>}
              </div>
            </li>
          )
        })}
      </ul>
    </Section>
  )
}
