import { readList, readObject } from '#lib/read.ts'
import type { SigningAnalytics, Slice } from './signingAnalytics.ts'

export interface AnalyticsInsight {
  type: 'positive' | 'warning' | 'suggestion' | 'prediction'
  title: string
  description: string
  /** A short figure beside it. */
  metric?: string
}

const mostInsights = 6

/** What the figures say by fixed rules. */
export function buildRuleInsights(figures: SigningAnalytics): AnalyticsInsight[] {
  const { completionRate: rate, declined, drafts, avgReminders, pending } = figures
  const turnaround = figures.avgTurnaround.toFixed(1)
  const forecast = Math.round((figures.total * 11) / 10)
  const insights: AnalyticsInsight[] = []
  const add = (
    type: AnalyticsInsight['type'],
    title: string,
    description: string,
    metric: string,
  ) => insights.push({ type, title, description, metric })

  if (rate >= 80) {
    add(
      'positive',
      'Strong Completion Rate',
      `Your ${rate}% completion rate exceeds the industry average of 72%. Your signing workflows are well-optimized.`,
      `${rate}%`,
    )
  } else if (rate >= 50) {
    add(
      'suggestion',
      'Completion Rate Improvement',
      `At ${rate}%, there's room to improve. Consider adding automated reminders or simplifying your signing flow.`,
      `${rate}%`,
    )
  } else {
    add(
      'warning',
      'Low Completion Rate',
      `Your ${rate}% completion rate is below average. Review declined documents for common issues and optimize the signer experience.`,
      `${rate}%`,
    )
  }
  // Nothing completed is neither fast nor slow.
  const hasCompleted = figures.completed !== 0
  if (hasCompleted && figures.avgTurnaround <= 2) {
    add(
      'positive',
      'Fast Turnaround',
      `Average ${turnaround}-day turnaround is excellent. Most documents are completed within 48 hours.`,
      `${turnaround}d`,
    )
  } else if (hasCompleted) {
    add(
      'suggestion',
      'Reduce Turnaround Time',
      `At ${turnaround} days average, consider sending reminder emails at 24h and 72h intervals to speed up signing.`,
      `${turnaround}d`,
    )
  }
  if (declined > 0) {
    add(
      'warning',
      'Declined Documents',
      `${declined} document${declined > 1 ? 's were' : ' was'} declined. Review decline reasons to identify patterns and reduce rejection rates.`,
      String(declined),
    )
  }
  if (Number(avgReminders) > 2) {
    add(
      'warning',
      'High Reminder Volume',
      `Averaging ${avgReminders} reminders per signer suggests friction in your signing flow. Consider simplifying the process.`,
      `${avgReminders}/signer`,
    )
  }
  add(
    'prediction',
    'Volume Forecast',
    `Based on current trends, expect ~${forecast} documents next month. ${
      pending > 5 ? 'Clear the pending backlog to maintain throughput.' : 'Capacity looks healthy.'
    }`,
    `~${forecast}`,
  )
  if (drafts > 2) {
    add(
      'suggestion',
      'Finalize Draft Documents',
      `You have ${drafts} documents in draft status. Converting these to active sends can improve your pipeline velocity.`,
      `${drafts} drafts`,
    )
  }
  return insights.slice(0, mostInsights)
}

const inWords = (slices: readonly Slice[]) =>
  slices.map(({ name, value }) => `${name}: ${value}`).join(', ')

/** The figures of a period with the question about them, for the AI. */
export const buildInsightPrompt = (figures: SigningAnalytics): string =>
  [
    `Total documents: ${figures.total}`,
    `Completed: ${figures.completed} (${figures.completionRate}%)`,
    `Signed PDFs: ${figures.signedPdfCount} (${figures.signedPdfRate}% of completed)`,
    `Pending: ${figures.pending}`,
    `Declined: ${figures.declined}`,
    `Expired: ${figures.expired}`,
    `Drafts: ${figures.drafts}`,
    `Average turnaround: ${figures.avgTurnaround.toFixed(1)} days`,
    `Total signers: ${figures.totalSigners}`,
    `Signed: ${figures.signedSigners} (${figures.signerCompletionRate}%)`,
    `Average reminders per signer: ${figures.avgReminders}`,
    `Status distribution: ${inWords(figures.statusDistribution)}`,
    `Document types: ${inWords(figures.typeDistribution)}`,
    '',
    'Please provide 4-6 actionable insights about this e-signature analytics data. For each insight, classify it as: positive (good trend), warning (needs attention), suggestion (improvement idea), or prediction (future forecast). Include specific metrics where possible.',
  ].join('\n')

/** By the words that a point holds; the first rule that fits decides. */
const kinds: [RegExp, AnalyticsInsight['type']][] = [
  [/improve|recommend|consider/, 'suggestion'],
  [/risk|decline|slow|delay/, 'warning'],
  [/strong|high|good|fast/, 'positive'],
  [/predict|expect|likely|trend/, 'prediction'],
]

/** The AI's points, or what the rules say where it has too few. */
export function parseAiInsights(answer: unknown, figures: SigningAnalytics): AnalyticsInsight[] {
  const points = readList(readObject(answer).key_points).filter(
    (point) => typeof point === 'string',
  )
  if (points.length < 3) return buildRuleInsights(figures)
  return points.slice(0, mostInsights).map((point) => {
    const text = point.toLowerCase()
    return {
      type: kinds.find(([words]) => words.test(text))?.[1] ?? 'suggestion',
      title: point.length <= 60 ? point : `${point.slice(0, 57)}...`,
      description: point,
    }
  })
}
