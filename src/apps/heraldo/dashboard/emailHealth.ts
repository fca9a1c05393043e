/*
 * Condenses send counts and reader counts into one score from 0 to 100, a grade and some advice.
 * The counts become percentages, each percentage becomes a factor score, and the weights, which
 * add up to 100, fold the six scores into the overall one.
 */
import type { Tone } from '#core/ui/Badge.tsx'
import type { SendCounts } from '#lib/marketing/rates.ts'

interface HealthInput {
  counts: SendCounts
  /** Subscribed readers, and those whose address doesn't work. */
  active: number
  invalid: number
}

export interface HealthFactor {
  label: string
  score: number
  weight: number
  tone: Tone
  detail: string
}

export interface EmailHealth {
  overall: number
  grade: string
  factors: HealthFactor[]
  recommendations: string[]
}

/**
 * Must run from the highest bound down, since the first bound reached decides: 87 misses 90, meets
 * 75 and is a B.
 */
const grades: [least: number, grade: string][] = [
  [90, 'A'],
  [75, 'B'],
  [60, 'C'],
  [40, 'D'],
  [0, 'F'],
]

const toneOf = (score: number): Tone =>
  score >= 75 ? 'success' : score >= 50 ? 'warning' : 'destructive'

/** How well the workspace's mail does, from the last 30 days; nothing where there is nothing to judge. */
export function emailHealth({ counts, active, invalid }: HealthInput): EmailHealth | undefined {
  const { sent, delivered, opened, clicked, bounced, complained } = counts
  if (sent === 0 && active === 0) return undefined
  // The value of none replaces a division by zero. Without any sends, delivery counts as 100% and
  // the other shares as 0.
  const share = (part: number, whole: number, none = 0) => (whole ? (part / whole) * 100 : none)
  const rates = {
    delivery: share(delivered, sent, 100),
    opens: share(opened, delivered),
    clicks: share(clicked, opened),
    bounces: share(bounced, sent),
    complaints: share(complained, sent),
    invalid: share(invalid, active),
  }
  // Clamping keeps one factor from outweighing its share: 96% delivered gives 100.8 and is cut to
  // 100, 8% bounces give -60 and are raised to 0. The fields least and advice serve the filter
  // below and are not returned.
  const factor = (
    label: string,
    score: number,
    weight: number,
    detail: string,
    least: number,
    advice: string,
  ) => ({ label, score: Math.min(100, Math.max(0, score)), weight, detail, least, advice })
  // The multipliers set where a score tops out or is used up: 25% opens or 20% clicks reach 100,
  // while 5% bounces, 0.5% complaints or 10% invalid addresses leave 0.
  const factors = [
    factor(
      'Delivery Rate',
      rates.delivery * 1.05,
      30,
      `${rates.delivery.toFixed(1)}% delivered`,
      80,
      'Clean your subscriber list — remove hard bounces to improve delivery.',
    ),
    factor(
      'Open Rate',
      rates.opens * 4,
      25,
      `${rates.opens.toFixed(1)}% opens`,
      50,
      'Test different subject lines — try personalization or urgency.',
    ),
    factor(
      'Click-Through',
      rates.clicks * 5,
      15,
      `${rates.clicks.toFixed(1)}% CTR`,
      40,
      'Add clearer CTAs — make links more prominent and compelling.',
    ),
    factor(
      'Bounce Rate',
      100 - rates.bounces * 20,
      15,
      `${rates.bounces.toFixed(2)}% bounces`,
      60,
      'Review bounce reasons — remove invalid addresses from your list.',
    ),
    factor(
      'Complaints',
      100 - rates.complaints * 200,
      10,
      `${rates.complaints.toFixed(3)}% complaints`,
      70,
      'Check email frequency — too many emails trigger spam complaints.',
    ),
    factor(
      'List Hygiene',
      100 - rates.invalid * 10,
      5,
      `${rates.invalid.toFixed(1)}% invalid`,
      60,
      'Run a re-engagement campaign — reactivate or remove inactive subscribers.',
    ),
  ]
  // Scores are rounded before weighting, so the overall follows from the rounded scores that are
  // returned.
  const overall = Math.round(
    factors.reduce((sum, { score, weight }) => sum + (Math.round(score) * weight) / 100, 0),
  )
  // Each factor has its own bound for advice, separate from its tone.
  const advice = factors.filter(({ score, least }) => score < least).map((each) => each.advice)
  return {
    overall,
    grade: grades.find(([least]) => overall >= least)?.[1] ?? 'F',
    factors: factors.map(({ label, score, weight, detail }) => ({
      label,
      score: Math.round(score),
      weight,
      detail,
      tone: toneOf(score),
    })),
    recommendations: advice.length ? advice : ['Keep it up! Your email health is excellent.'],
  }
}
