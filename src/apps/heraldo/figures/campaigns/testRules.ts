/*
 * Decides how far the results of A/B tests can be relied on and sums them up in words.
 * computeSignificance is the common base: winnerOf uses it to name a winner, and judgeTest to
 * describe a single test. Judged tests, joined with their name, status and variants, go into
 * summariseTests, whose summary abTestInsights turns into advice. Shares are fractions while they
 * are worked with and percentages once returned.
 */
import { adviceOf } from '#lib/advice.ts'
import { percent } from '#lib/marketing/rates.ts'
import { mean, roundTo, sum } from '#lib/number.ts'

export interface Variant {
  variant_label: string
  subject: string
  sends: number
  opens: number
  clicks: number
  is_winner: boolean
}

/** The part of a normal distribution within so many deviations, by a series that is right to seven digits. */
function within(deviations: number): number {
  // Scales deviations to the argument of the error function, which gives the share on both sides
  // of the mean: 1.96 deviations come out at about 0.95. The input has to be 0 or more, which the
  // absolute distance in computeSignificance ensures.
  const x = deviations / Math.SQRT2
  const t = 1 / (1 + 0.3275911 * x)
  const series =
    ((((1.061405429 * t - 1.453152027) * t + 1.421413741) * t - 0.284496736) * t + 0.254829592) * t
  return 1 - series * Math.exp(-x * x)
}

/** How sure it is that two shares differ, in percent: a z-test of both against their common share. */
export function computeSignificance(
  sendsA: number,
  opensA: number,
  sendsB: number,
  opensB: number,
) {
  // A side without sends has no share, and the divisions below would fail.
  if (sendsA === 0 || sendsB === 0) return { significant: false, confidence: 0 }
  const common = (opensA + opensB) / (sendsA + sendsB)
  // The spread to expect between the two shares if both lines were equally good. It is 0 when
  // nobody or everybody opened, and confidence is then set to 0 instead of dividing by it.
  const error = Math.sqrt(common * (1 - common) * (1 / sendsA + 1 / sendsB))
  const distance = Math.abs(opensA / sendsA - opensB / sendsB)
  // With 200 and 250 opens of 1000 sends each, the common share is 0.225, the error about 0.0187
  // and the distance 0.05. That is 2.68 deviations and a confidence of 99.3, past the 95 needed.
  const confidence = error ? roundTo(within(distance / error) * 100, 1) : 0
  return { significant: confidence >= 95, confidence }
}

/** The line that was surely better than each other one, by what decides the test; none where chance may have decided. */
export function winnerOf(variants: readonly Variant[], criteria: string): Variant | undefined {
  // Only click_rate decides by clicks; whatever else is passed decides by opens.
  const key = criteria === 'click_rate' ? 'clicks' : 'opens'
  // Ranks a copy by share of sends, with 1 in place of 0 sends to avoid dividing by zero. The two
  // highest are then tested against each other.
  const [best, next] = variants.toSorted(
    (a, b) => b[key] / (b.sends || 1) - a[key] / (a.sends || 1),
  )
  // With fewer than two variants next is undefined, so there is no winner.
  const isSure =
    best && next && computeSignificance(best.sends, best[key], next.sends, next[key]).significant
  return isSure ? best : undefined
}

/**
 * Fills the place of a missing variant. Its 0 sends lead to a confidence and a lift of 0.
 */
const none: Variant = {
  variant_label: '—',
  subject: '',
  sends: 0,
  opens: 0,
  clicks: 0,
  is_winner: false,
}

/** What a test showed: how the opens of its first two lines compare, whatever decides it. */
export function judgeTest(variants: readonly Variant[]) {
  // The order given decides which line is a and which is b; openRates keeps it.
  const [a = none, b = none] = variants
  const shares = [a, b].map(({ sends, opens }) => (sends ? opens / sends : 0))
  const low = Math.min(...shares)
  // Lift tells how far the higher share lies above the lower, whichever line has it, so it is
  // never negative: 20% and 25% give 25. A lower share of 0 gives 0, as nothing can be related to
  // it.
  return {
    ...computeSignificance(a.sends, a.opens, b.sends, b.opens),
    lift: low ? Math.round(((Math.max(...shares) - low) / low) * 1000) / 10 : 0,
    openRates: [a, b].map(({ opens, sends }) => percent(opens, sends)),
  }
}

export interface JudgedTest extends ReturnType<typeof judgeTest> {
  name: string
  status: string
  variants: readonly Variant[]
}

export function summariseTests(tests: readonly JudgedTest[]) {
  const completed = tests.filter(({ status }) => status === 'completed')
  // Takes tests of whatever status, as long as they have two variants or more and have sent
  // something.
  const compared = tests.filter(
    ({ variants }) => variants.length > 1 && sum(variants.map(({ sends }) => sends)) > 0,
  )
  // The first of equal lifts stays; undefined if no test is completed.
  const best = completed.reduce<JudgedTest | undefined>(
    (best, test) => (!best || test.lift > best.lift ? test : best),
    undefined,
  )
  // Significance is averaged as 100 or 0, so three of four give 75. For gap the signed differences
  // are averaged before the sign is dropped: A ahead by 4 points once and B by 4 another time give
  // 0, which means that neither position does better overall.
  return {
    total: tests.length,
    completed: completed.length,
    significantRate: Math.round(mean(completed.map((test) => (test.significant ? 100 : 0)))),
    confidence: Math.round(mean(completed.map(({ confidence }) => confidence))),
    lift: roundTo(mean(completed.map(({ lift }) => lift)), 1),
    best,
    gap: Math.abs(mean(compared.map(({ openRates: [a = 0, b = 0] }) => a - b))),
  }
}

export function abTestInsights(summary: ReturnType<typeof summariseTests>) {
  const { total, completed, significantRate, lift, best, gap } = summary
  // A lift of 12 meets both conditions in its group, so the stronger wording has to stand before
  // the moderate one.
  const insights = adviceOf(
    [
      [
        [
          significantRate >= 70,
          'success',
          'High Significance Rate',
          `${significantRate}% of your tests reach significance — your sample sizes are well-calibrated.`,
        ],
        [
          significantRate < 40 && completed > 0,
          'warning',
          'Low Significance Rate',
          "Most tests aren't reaching significance. Consider larger sample sizes or longer test durations.",
        ],
      ],
      [
        [
          lift > 10,
          'success',
          'Strong Average Lift',
          `Your tests average ${lift}% lift — A/B testing is delivering meaningful improvements.`,
        ],
        [
          lift > 0,
          'info',
          'Moderate Lift',
          `Average lift of ${lift}%. Try testing more dramatic variations to find bigger wins.`,
        ],
      ],
      [
        best !== undefined && best.lift > 0,
        'success',
        'Top Test',
        `"${best?.name}" achieved ${best?.lift}% lift with ${best?.confidence}% confidence.`,
      ],
      [
        total > 0 && completed === 0,
        'info',
        'Tests In Progress',
        `You have ${total} tests but none completed yet. Let them run to reach significance.`,
      ],
      [
        gap < 1 && completed > 2,
        'info',
        'Similar Variant Performance',
        'Variants A and B perform similarly on average. Try more differentiated variations.',
      ],
    ],
    4,
  )
  // Keeps the list from being empty, also when there are no tests.
  return insights.length
    ? insights
    : adviceOf([
        [
          true,
          'info',
          'Keep Testing',
          'Run more A/B tests to unlock performance insights and optimization recommendations.',
        ],
      ])
}
