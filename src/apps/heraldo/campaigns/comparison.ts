/*
 * Prepares two campaigns for being held side by side. Each side joins a name and its raw counts
 * with the rates worked out from them; the list of metrics says which of these values to show and
 * how to read them. Differences and insights are then worded from two such sides.
 */
import { type SendCounts, sendRates } from '#lib/marketing/rates.ts'

export type ComparisonSide = SendCounts & ReturnType<typeof sendRates> & { name: string }

export const comparedSide = (name: string, counts: SendCounts): ComparisonSide => ({
  name,
  ...counts,
  ...sendRates(counts),
})

/**
 * The key may be any value of a side except its name, which is no figure. Where lowerIsBetter is
 * set, the smaller of two values is the good one.
 */
export const comparisonMetrics: {
  key: Exclude<keyof ComparisonSide, 'name'>
  label: string
  isRate?: boolean
  lowerIsBetter?: boolean
}[] = [
  { key: 'sent', label: 'Sent' },
  { key: 'delivered', label: 'Delivered' },
  { key: 'openRate', label: 'Open rate', isRate: true },
  { key: 'clickRate', label: 'Click rate', isRate: true },
  { key: 'clickToOpenRate', label: 'Click-to-open', isRate: true },
  { key: 'bounceRate', label: 'Bounce rate', isRate: true, lowerIsBetter: true },
  { key: 'unsubscribeRate', label: 'Unsubscribe rate', isRate: true, lowerIsBetter: true },
]

/** A difference as people read it: "+0.5", "-3"; a dash where there is none to speak of. */
export function differenceText(a: number, b: number): string {
  const difference = a - b
  // Less than 0.05 would round to "0.0", so it becomes a dash. Below 1 one decimal is kept, from 1
  // on none: 0.5 gives "+0.5" and -3.4 gives "-3".
  if (Math.abs(difference) < 0.05) return '—'
  const text = Math.abs(difference) < 1 ? difference.toFixed(1) : String(Math.round(difference))
  return difference > 0 ? `+${text}` : text
}

/** What two campaigns, held side by side, have to say. */
export function comparisonInsights(a: ComparisonSide, b: ComparisonSide): string[] {
  type Rate = 'openRate' | 'clickRate' | 'bounceRate' | 'unsubscribeRate' | 'clickToOpenRate'
  // Of two equal rates, the one of b is taken.
  const higher = (key: Rate) => (a[key] > b[key] ? a : b)
  const both = (key: Rate) => a[key] > 0 && b[key] > 0
  const either = (key: Rate, limit: number) => a[key] > limit || b[key] > limit
  const low = Math.min(a.openRate, b.openRate)
  // The lead is relative to the lower rate, not a difference in points: 30 against 20 gives (30 -
  // 20) / 20, so 50%. The floor of 0.1 prevents a division by zero, since this runs even when a
  // rate is 0.
  const lead = ((Math.max(a.openRate, b.openRate) - low) / Math.max(low, 0.1)) * 100
  const named = (key: Rate) => `"${higher(key).name}"`
  // Each entry is a sentence or false, and the filter drops the false ones. Their order here is
  // the order on screen.
  const insights = [
    both('openRate') &&
      `📬 ${named('openRate')} outperforms on opens by ${lead.toFixed(0)}%. Consider replicating its subject line strategy.`,
    both('clickRate') &&
      `🖱️ ${named('clickRate')} drives more clicks. Analyze its CTA placement and copy.`,
    either('bounceRate', 3) &&
      `⚠️ ${named('bounceRate')} has a ${higher('bounceRate').bounceRate}% bounce rate — consider list hygiene.`,
    either('unsubscribeRate', 1) &&
      `🚪 ${named('unsubscribeRate')} shows elevated unsubscribes (${higher('unsubscribeRate').unsubscribeRate}%). Review content relevance.`,
    both('clickToOpenRate') &&
      `🎯 ${named('clickToOpenRate')} has stronger click-to-open ratio (${higher('clickToOpenRate').clickToOpenRate}%), indicating more engaging content.`,
  ].filter((insight) => insight !== false)
  return insights.length
    ? insights
    : ['✅ Both campaigns show similar performance. Continue monitoring as more data comes in.']
}
