/*
 * Turns counts about an audience into rates, labels and advice, without fetching or drawing
 * anything. Some functions work out numbers, and others phrase them: the result of lifecycle goes
 * into lifecycleInsights, that of growthOf into buildGrowthInsights. Advice is written as rules
 * for adviceOf, each with a condition, a tone, a title and a text, and rules on the same subject
 * are grouped in an inner list. retentionOf and tagStats return plain rows for tables.
 */
import { writeFigure } from '#core/ui/notation.ts'
import { adviceOf } from '#lib/advice.ts'
import type { Cohort, Stage, TagCounts } from '#lib/marketing/audienceTally.ts'
import { percent } from '#lib/marketing/rates.ts'
import type { Segment } from '#lib/marketing/readerFigures.ts'
import { roundTo, sum } from '#lib/number.ts'

/**
 * A share in whole percent: 3 of 8 is 37.5 and becomes 38. Dividing by at least 1 makes 0 of 0
 * come out as 0 instead of NaN.
 */
const whole = (part: number, all: number) => Math.round((part / Math.max(all, 1)) * 100)
const grouped = (count: number) => writeFigure(count)

// ---------------------------------------------------------------- stages

/** Whoever left isn't kept, whatever their stage says. */
export function lifecycle(stages: readonly Stage[]) {
  // The total includes those who left, which is why retention takes them off again: stages of 80
  // with none gone and 20 with 10 gone give 90 of 100. An empty audience counts as fully retained,
  // so callers have to look at `total` first.
  const total = sum(stages.map(({ count }) => count))
  const left = sum(stages.map(({ left }) => left))
  const atRisk = stages.find(({ stage }) => stage === 'at_risk')?.count ?? 0
  return {
    total,
    left,
    atRisk,
    retention: total ? percent(total - left, total) : 100,
  }
}

/**
 * The `left` used here is the one from the second argument, which the texts set against `joined`
 * over 30 days. The `left` that lifecycle returns covers the whole audience and isn't read.
 */
export function lifecycleInsights(
  { total, atRisk, retention }: ReturnType<typeof lifecycle>,
  { joined, left }: { joined: number; left: number },
  /** The average score of those who can be judged. */
  engagement: number | null,
) {
  // An empty audience has a retention of 100 and would otherwise be praised for it.
  if (total === 0) return []
  const share = whole(atRisk, total)
  // Each pair leaves a gap in which nothing is said: retention from 70 up to 90, as many joined as
  // left, and a score from 40 up to 60. A null engagement fails both of its conditions.
  const insights = adviceOf([
    [
      [
        retention >= 90,
        'success',
        'Excellent Retention',
        `${retention}% retention rate. Your audience is healthy and engaged.`,
      ],
      [
        retention < 70,
        'warning',
        'High Churn Warning',
        `Retention at ${retention}%. Focus on re-engagement campaigns for at-risk subscribers.`,
      ],
    ],
    [
      atRisk > 0,
      'warning',
      `${grouped(atRisk)} At-Risk Subscribers`,
      `${share}% of your list is at risk. Consider targeted win-back campaigns before they churn.`,
    ],
    [
      [
        joined > left,
        'success',
        'Positive Net Growth',
        `${grouped(joined)} new vs ${grouped(left)} churned in 30 days — your list is growing.`,
      ],
      [
        left > joined,
        'warning',
        'Negative Net Growth',
        `Losing more subscribers (${grouped(left)}) than gaining (${grouped(joined)}). Investigate churn causes.`,
      ],
    ],
    [
      [
        engagement !== null && engagement >= 60,
        'success',
        'Strong Engagement',
        `Average score of ${engagement}/100. Your content resonates well.`,
      ],
      [
        engagement !== null && engagement < 40,
        'warning',
        'Low Engagement',
        `Average score ${engagement}/100. Test more personalized content and send time optimization.`,
      ],
    ],
  ])
  // With a retention of 80, nobody at risk, 5 joined, 5 left and a score of 50, no rule applies
  // and this general hint fills the place.
  return insights.length
    ? insights
    : adviceOf([
        [
          true,
          'info',
          'Keep Growing',
          'Add more subscribers to unlock lifecycle insights and recommendations.',
        ],
      ])
}

// ---------------------------------------------------------------- scores and segments

export function engagementInsights(summary: {
  average: number
  readers: number
  grades: Partial<Record<string, number>>
}) {
  const { average, readers, grades } = summary
  // Grades that nobody has may be absent from the record, so they count as 0. B and C play no part
  // in the advice.
  const { A = 0, D = 0, F = 0 } = grades
  // Scoring passes an average of 0 when there is none, which would fall through to the lowest band
  // and raise an alert about nobody.
  if (readers === 0) return []
  // The bands overlap and run from the highest bound down to a catch-all, so their order carries
  // the meaning: 47 fails the first and meets the second. F counts in two rules. With 100 readers,
  // 20 on D and 35 on F, 55% are at risk, and the 35% also pass the bound of 30 for a cleanup;
  // exactly 30 wouldn't.
  return adviceOf([
    [
      [
        average >= 60,
        'success',
        'Strong Engagement',
        `Your average score of ${average} indicates a healthy, engaged subscriber base.`,
      ],
      [
        average >= 35,
        'info',
        'Moderate Engagement',
        `Average score of ${average} — consider re-engagement campaigns for lower-scoring subscribers.`,
      ],
      [
        true,
        'warning',
        'Low Engagement Alert',
        `Average score of ${average} is below healthy levels. Prioritize list hygiene and re-engagement.`,
      ],
    ],
    [
      D + F > 0,
      'warning',
      `${D + F} At-Risk Subscribers`,
      `${whole(D + F, readers)}% of your list scores D or F. Consider a sunset policy or win-back campaign.`,
    ],
    [
      A > 0,
      'success',
      `${A} Power Subscribers`,
      'These Grade A subscribers are your best advocates. Consider exclusive content or referral programs.',
    ],
    [
      percent(F, readers) > 30,
      'warning',
      'List Cleanup Recommended',
      `${percent(F, readers)}% scored F. Removing disengaged contacts will improve deliverability and open rates.`,
    ],
  ])
}

/**
 * Typed by Segment, so that a segment added to that type doesn't compile until it has a label and
 * a colour here. The column of segments takes its labels from this table too.
 */
export const rfmSegments: Record<Segment, { label: string; color: string }> = {
  champions: { label: 'Champions', color: 'var(--chart-2)' },
  loyal: { label: 'Loyal', color: 'var(--chart-1)' },
  potential: { label: 'Potential Loyalists', color: 'var(--chart-4)' },
  new: { label: 'New Subscribers', color: 'var(--chart-3)' },
  at_risk: { label: 'At Risk', color: 'var(--warning)' },
  hibernating: { label: 'Hibernating', color: 'var(--muted-foreground)' },
  lost: { label: 'Lost', color: 'var(--destructive)' },
}

export function rfmInsights(segments: readonly { segment: string; count: number }[]) {
  // A segment that is absent counts as 0. Only the first entry of a name is found, while the total
  // adds up every entry, so names are expected once each.
  const countOf = (name: Segment) => segments.find(({ segment }) => segment === name)?.count ?? 0
  const total = sum(segments.map(({ count }) => count))
  if (total === 0) return []
  // 12 champions and 18 loyal out of 80 make 37.5, rounded to 38, which lands in the middle band.
  const share = whole(countOf('champions') + countOf('loyal'), total)
  const lost = countOf('lost')
  // These rules have no title, only a text. The first group ends in a catch-all; the others depend
  // on a single count each, so several may apply at once.
  return adviceOf([
    [
      [
        share >= 50,
        'success',
        undefined,
        `${share}% of your audience is in the Champions or Loyal segments — strong engagement foundation.`,
      ],
      [
        share >= 25,
        'info',
        undefined,
        `${share}% of subscribers are Champions/Loyal — room to grow through re-engagement campaigns.`,
      ],
      [
        true,
        'warning',
        undefined,
        `Only ${share}% of subscribers are Champions/Loyal — prioritize engagement and re-activation.`,
      ],
    ],
    [
      countOf('at_risk') > 0,
      'warning',
      undefined,
      `${countOf('at_risk')} subscribers are at risk — consider a win-back campaign targeting this segment.`,
    ],
    [
      lost > 0,
      'warning',
      undefined,
      `${lost} subscribers (${whole(lost, total)}%) are lost. Consider removing them to improve list health.`,
    ],
    [
      countOf('new') > 0,
      'info',
      undefined,
      `${countOf('new')} new subscribers detected — nurture with a welcome series to move them to Loyal.`,
    ],
    [
      countOf('potential') > 0,
      'info',
      undefined,
      `${countOf('potential')} potential loyalists identified — exclusive content and offers can upgrade them to Champions.`,
    ],
  ])
}

// ---------------------------------------------------------------- growth

export interface ListDay {
  date: string
  total_subscribers: number
  new_subscribers: number
  unsubscribes: number
}

/**
 * Sums up a period day by day. Whichever day comes first supplies the base of the growth rate, so
 * the order of `days` matters; without days, the current total takes its place.
 */
export function growthOf(days: readonly ListDay[], currentTotal: number) {
  const net = days.map((day) => ({ ...day, net: day.new_subscribers - day.unsubscribes }))
  const joined = sum(net.map((day) => day.new_subscribers))
  const left = sum(net.map((day) => day.unsubscribes))
  const base = net[0]?.total_subscribers ?? currentTotal
  // Sorts a copy, as `net` is returned in the order in which it came. Of two days with an equal
  // net, the earlier date goes first.
  const ranked = [...net].sort((a, b) => b.net - a.net || a.date.localeCompare(b.date))
  // The 0 keeps a period without a losing day from having a worst one, and stops an empty list
  // from giving Infinity.
  const worst = Math.min(0, ...net.map((day) => day.net))
  // From a base of 400, with 30 joined and 12 gone in 30 days, growth is 18, perDay 0.6 and
  // growthRate 4.5, since 18 / 400 * 1000 is 45 before the division by 10. churnRate is measured
  // against the current total instead, so the two rates don't share a base. A best day needs a net
  // above 0.
  return {
    days: net,
    joined,
    left,
    growth: joined - left,
    perDay: net.length ? roundTo((joined - left) / net.length, 1) : 0,
    growthRate: base > 0 ? Math.round(((joined - left) / base) * 1000) / 10 : 0,
    churnRate: currentTotal ? percent(left, currentTotal) : 0,
    best: ranked[0] && ranked[0].net > 0 ? ranked[0] : undefined,
    worst: worst < 0 ? net.find((day) => day.net === worst) : undefined,
  }
}

export function buildGrowthInsights(
  { growthRate, churnRate, days }: ReturnType<typeof growthOf>,
  top?: { label: string; pct: number },
) {
  // A rate of exactly 5 is steady, not strong, and 0 gets no remark. The texts are built even for
  // rules that don't apply, hence `top?.` in the last one.
  return adviceOf([
    [
      [
        growthRate > 5,
        'success',
        'Strong Growth',
        `${growthRate}% growth this period. Your acquisition channels are performing well.`,
      ],
      [
        growthRate > 0,
        'success',
        'Steady Growth',
        `${growthRate}% growth. Consider amplifying your best-performing acquisition source.`,
      ],
      [
        growthRate < 0,
        'warning',
        'Declining List',
        `${growthRate}% decline. Focus on reducing churn and increasing new signups.`,
      ],
    ],
    [
      days.length > 0 && churnRate > 5,
      'warning',
      'High Churn',
      `${churnRate}% churn rate. Review email frequency and content relevance to reduce unsubscribes.`,
    ],
    [
      top !== undefined,
      'info',
      `Top Source: ${top?.label}`,
      `${top?.pct}% of new subscribers came from ${top?.label}. Double down on this channel.`,
    ],
  ])
}

const sources: Record<string, string> = {
  direct: 'Direct',
  import: 'CSV Import',
  api: 'API',
  form: 'Form',
  landing_page: 'Landing Page',
  integration: 'Integration',
  referral: 'Referral',
  manual: 'Manual',
  signup: 'Sign Up',
  website: 'Website',
}
/**
 * A key without an entry is made readable: 'paid_social' becomes "Paid social". Only its first
 * letter is raised.
 */
export const sourceLabel = (key: string): string =>
  sources[key] ?? (key.charAt(0).toUpperCase() + key.slice(1)).replaceAll('_', ' ')

// ---------------------------------------------------------------- who stays

const monthIndex = (month: string) => Number(month.slice(0, 4)) * 12 + Number(month.slice(5)) - 1
/**
 * Undoes monthIndex, which counts months from year 0: '2024-03' is 2024 * 12 + 2 = 24290, and
 * 24290 leads back to '2024-03'. The padding matters, because retentionOf compares months as text.
 */
const monthAt = (index: number) =>
  `${Math.floor(index / 12)}-${String((index % 12) + 1).padStart(2, '0')}`

/**
 * For each month in which people joined, the part of them that read something in each month since. Before anybody read
 * anything there was nothing to read, which says nothing about them.
 */
export function retentionOf(cohorts: readonly Cohort[], currentMonth: string) {
  // The earliest month in which anybody of any cohort read something. With no reading at all, '9'
  // sorts after the usual four-digit years, so every month counts as too early.
  const first = cohorts.flatMap(({ active }) => Object.keys(active)).sort()[0] ?? '9'
  const rows = cohorts.map(({ month, members, active }) => {
    const from = monthIndex(month)
    // Both ends are included: people who joined in '2024-11' get four months when the current one
    // is '2025-02'. A cohort later than the current month gets none.
    const months = Array.from({ length: monthIndex(currentMonth) - from + 1 }, (_, i) =>
      monthAt(from + i),
    )
    // Undefined means that nothing can be said, 0 that nobody read. Keep them apart, as the
    // average leaves out the first and counts the second.
    const retention = months.map((each) =>
      each < first ? undefined : percent(active[each] ?? 0, members),
    )
    return { month, members, retention }
  })
  const longest = Math.max(0, ...rows.map(({ retention }) => retention.length))
  // Averages by months since joining, not by calendar month, so offset 0 is the month of joining.
  // Each cohort weighs the same whatever its size: 40 and 25 give 32.5. As the running month is
  // cut from every row, the last offset has no average.
  const average = Array.from({ length: longest }, (_, offset) => {
    // The running month comes last, and isn't over.
    const known = rows.flatMap(({ retention }) => retention.slice(0, -1)[offset] ?? [])
    return known.length ? roundTo(sum(known) / known.length, 1) : undefined
  })
  return { rows, average }
}

// ---------------------------------------------------------------- tags

/** How mail does with those who carry a tag, against all mails together. */
export function tagStats(tags: readonly TagCounts[], all: Omit<TagCounts, 'tag'>) {
  // Rates over all mails together, not the mean of the tags' rates, so small tags don't distort
  // the comparison.
  const average = {
    openRate: percent(all.opens, all.sends),
    clickRate: percent(all.clicks, all.sends),
  }
  return tags
    .map((counts) => {
      // The names on the left follow the order of the keys; change both together.
      const [openRate, clickRate, bounceRate, unsubRate] = (
        ['opens', 'clicks', 'bounces', 'leaves'] as const
      ).map((key) => percent(counts[key], counts.sends)) as [number, number, number, number]
      // Opens and clicks add points, while bounces and leaves eat up 20 points each, gone at 4%
      // and 2%. Rates of 40, 5, 1 and 0.5 give 20 + 10 + 15 + 15 = 60. High rates can pass 100, so
      // the result is capped, and a tag without sends gets 0 whatever the sum says.
      const score =
        openRate * 0.5 +
        clickRate * 2 +
        Math.max(0, 20 - bounceRate * 5) +
        Math.max(0, 20 - unsubRate * 10)
      // The two comparisons are differences in percentage points: 40% against 32.5% overall is
      // 7.5.
      return {
        ...counts,
        openRate,
        clickRate,
        bounceRate,
        unsubRate,
        score: counts.sends ? Math.min(100, Math.round(score)) : 0,
        vsOpen: roundTo(openRate - average.openRate, 1),
        vsClick: roundTo(clickRate - average.clickRate, 1),
      }
    })
    .sort((a, b) => b.score - a.score)
}
