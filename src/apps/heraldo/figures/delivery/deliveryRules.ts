/*
 * Turns counts of mails, placement test results, sending hours and recent events into rates,
 * grades and written advice. Nothing is loaded here: the rows come in as arguments, and the clock
 * is read only as the default for the stream's `now`. Delivery and placement take two steps, first
 * a summary and then advice drawn from that same summary, while velocity and stream advice work
 * straight from their input. Advice is written as rows of condition, tone, optional title and
 * text, which `adviceOf` makes into the list to show. Texts are built before their conditions are
 * looked at, so they must cope with values that are missing.
 */
import { adviceOf } from '#lib/advice.ts'
import { percent, type SendCounts } from '#lib/marketing/rates.ts'
import { reputationScore } from '#lib/marketing/warmUp.ts'
import { roundTo } from '#lib/number.ts'

/** How mail gets through, in percent of all that was sent. Complaints are few, so they get two decimals. */
export const deliveryRates = ({
  sent,
  delivered,
  bounced,
  complained,
  unsubscribed,
}: SendCounts) => ({
  deliveryRate: percent(delivered, sent),
  bounceRate: percent(bounced, sent),
  complaintRate: Math.round((complained / Math.max(sent, 1)) * 10_000) / 100,
  unsubRate: percent(unsubscribed, sent),
})

/**
 * `key` has to name a field of `deliveryRates`, because the trends look the rate up by it. Limits
 * are in percent and inclusive, so a bounce rate of exactly 2 is still healthy. `isGoodUp` works
 * by being there, not by its value: writing `isGoodUp: false` on another row would turn its
 * meaning around. The advice below finds trends by the `metric` text, so renaming one here
 * silences its trend line there.
 */
const metrics = [
  {
    key: 'deliveryRate',
    metric: 'Delivery Rate',
    isHealthy: (rate: number) => rate >= 95,
    isGoodUp: true,
  },
  { key: 'bounceRate', metric: 'Bounce Rate', isHealthy: (rate: number) => rate <= 2 },
  { key: 'complaintRate', metric: 'Complaint Rate', isHealthy: (rate: number) => rate <= 0.08 },
  { key: 'unsubRate', metric: 'Unsubscribe Rate', isHealthy: (rate: number) => rate <= 1 },
] as const

/**
 * Runs from best to worst, cut from the reputation score at 80, 60 and 30.
 */
export type RiskLevel = 'low' | 'medium' | 'high' | 'critical'

/** Where the workspace's mail stands, against the time before. */
export function deliverability(now: SendCounts, before: SendCounts) {
  const current = deliveryRates(now)
  const former = deliveryRates(before)
  // Comes from the present counts alone; the time before affects the trends but not the score or
  // the risk.
  const score = reputationScore(now)
  // Each limit belongs to the better level: 80 is low, 60 medium, 30 high, and 20 critical. A
  // score of null is asked for first and counts as low, so a workspace without a score raises no
  // alarm.
  const riskLevel: RiskLevel =
    score === null || score >= 80
      ? 'low'
      : score >= 60
        ? 'medium'
        : score >= 30
          ? 'high'
          : 'critical'
  return {
    ...current,
    sent: now.sent,
    score,
    riskLevel,
    trends: metrics.map(({ key, metric, isHealthy, ...rest }) => {
      // A difference in percentage points, not a relative change: 94% after 99% gives -5. Rounding
      // clears the floating point residue that would otherwise make equal rates look like a tiny
      // move. If nothing was sent before, there is nothing to compare with, and every trend is 0
      // and flat.
      const change = before.sent ? roundTo(current[key] - former[key], 2) : 0
      // `isGood` compares two booleans, as `>` and `in` bind tighter than `===`. Delivery at -5
      // gives false === true, so false; bounces at +5 give true === false, also false; bounces at
      // -1 give true. No change leaves it undefined, neither good nor bad. `healthy` is about the
      // level and not the move, and holds when nothing was sent.
      return {
        metric,
        current: current[key],
        change,
        direction: change > 0 ? 'up' : change < 0 ? 'down' : 'flat',
        healthy: now.sent === 0 || isHealthy(current[key]),
        /** Whether the change is for the better. */
        isGood: change === 0 ? undefined : change > 0 === 'isGoodUp' in rest,
      }
    }),
  }
}

export function deliverabilityRecommendations(state: ReturnType<typeof deliverability>) {
  const { sent, bounceRate, complaintRate, deliveryRate, unsubRate, trends } = state
  // Without sends the rates describe no mail, and a delivery rate below 95 would be blamed on
  // nothing.
  if (sent === 0) return []
  // A tenth of a point is no trend.
  const moves = (metric: string, direction: string) =>
    trends.find(
      (trend) =>
        trend.metric === metric && trend.direction === direction && Math.abs(trend.change) >= 0.5,
    )
  // Kept in a variable because its text quotes the change. The text is built even when there is no
  // such trend, hence the `?.` in it. A move counts from half a point up, in either direction.
  const bounces = moves('Bounce Rate', 'up')
  // The two bounce rows share an inner list with the harsher limit first, and their conditions
  // overlap: 6% meets both, 3% just the second. Level and trend are judged apart, so a rate can be
  // within its limit and still be reported for moving.
  const lines = adviceOf([
    [
      [
        bounceRate > 5,
        'warning',
        undefined,
        `Bounce rate at ${bounceRate}% is dangerously high. Implement double opt-in and clean stale addresses.`,
      ],
      [
        bounceRate > 2,
        'warning',
        undefined,
        `Bounce rate (${bounceRate}%) is elevated. Run list hygiene on older segments.`,
      ],
    ],
    [
      complaintRate > 0.08,
      'warning',
      undefined,
      `Spam complaint rate (${complaintRate}%) exceeds ISP thresholds. Review frequency and content relevance.`,
    ],
    [
      deliveryRate < 95,
      'warning',
      undefined,
      `Delivery rate (${deliveryRate}%) below target. Check SPF/DKIM alignment and sender reputation.`,
    ],
    [
      unsubRate > 1,
      'warning',
      undefined,
      `Unsubscribe rate (${unsubRate}%) indicates fatigue. Consider segmenting or reducing send frequency.`,
    ],
    [
      moves('Delivery Rate', 'down') !== undefined,
      'warning',
      undefined,
      'Delivery rate is trending downward — investigate recent changes to content or audience.',
    ],
    [
      bounces !== undefined,
      'warning',
      undefined,
      `Bounce rate trending up by ${bounces?.change}pp. Address new list sources.`,
    ],
  ])
  // Praise stands in for an empty list, so a workspace that has sent mail is told something either
  // way. The condition is simply true because the check was already made here.
  return lines.length
    ? lines
    : adviceOf([
        [
          true,
          'success',
          undefined,
          'All deliverability metrics are within healthy ranges. Keep maintaining list hygiene and sender reputation.',
        ],
      ])
}

// ---------------------------------------------------------------- where test mails landed

export const mailboxProviders = [
  { value: 'gmail', label: 'Gmail' },
  { value: 'outlook', label: 'Outlook' },
  { value: 'yahoo', label: 'Yahoo Mail' },
  { value: 'icloud', label: 'iCloud Mail' },
  { value: 'proton', label: 'Proton Mail' },
  { value: 'other', label: 'Another' },
]

/**
 * `placement` is compared with 'inbox', 'promotions', 'spam' and 'missing'. Any other word adds to
 * the total and so lowers the rates, without being counted under a heading of its own.
 */
export interface PlacementTest {
  provider: string
  placement: string
  auth_passed: boolean
}

export function placementSummary(tests: readonly PlacementTest[]) {
  const count = (among: readonly PlacementTest[], placement: string) =>
    among.filter((test) => test.placement === placement).length
  // Used for all tests and again for each provider, so both are worked out alike. Missing mails
  // stay in the total, which means the three rates need not add up to 100: of ten tests with six
  // in the inbox, two in spam and two missing, they are 60, 0 and 20.
  const rates = (among: readonly PlacementTest[]) => ({
    total: among.length,
    inboxRate: percent(count(among, 'inbox'), among.length),
    promoRate: percent(count(among, 'promotions'), among.length),
    spamRate: percent(count(among, 'spam'), among.length),
  })
  // Providers follow the order of `mailboxProviders`, and one without tests still gets a row with
  // a total of 0. A test whose provider is not in that list counts in the overall rates but in no
  // row; 'other' is matched literally and does not collect strangers.
  return {
    ...rates(tests),
    authFailed: tests.filter(({ auth_passed }) => !auth_passed).length,
    missingCount: count(tests, 'missing'),
    providers: mailboxProviders.map((provider) => ({
      ...provider,
      ...rates(tests.filter((test) => test.provider === provider.value)),
    })),
  }
}

export function inboxPlacementInsights(summary: ReturnType<typeof placementSummary>) {
  const { total, spamRate, inboxRate, authFailed, missingCount, providers } = summary
  // Here nothing to judge is worth a hint, unlike the delivery and velocity advice, which stay
  // empty.
  if (total === 0) {
    return adviceOf([
      [
        true,
        'info',
        undefined,
        'No inbox placement tests recorded yet. Run seed tests to monitor deliverability across providers.',
      ],
    ])
  }
  // Found by its value in `mailboxProviders`; should that entry go, the Gmail advice falls silent
  // instead of failing.
  const gmail = providers.find(({ value }) => value === 'gmail')
  // Spam is sorted into one group with the higher limit first, as 12% meets both conditions. The
  // Gmail row asks for a total above 0 before it trusts the rate, and needs more than 30% in
  // promotions: four of ten tests make 40% and bring it up.
  const lines = adviceOf([
    [
      [
        spamRate > 10,
        'warning',
        undefined,
        `Spam rate at ${spamRate}% is critically high. Review authentication (SPF/DKIM/DMARC) and content triggers immediately.`,
      ],
      [
        spamRate > 3,
        'warning',
        undefined,
        `Spam rate (${spamRate}%) is elevated. Check for trigger words, excessive images, and missing authentication.`,
      ],
    ],
    [
      inboxRate < 80,
      'warning',
      undefined,
      `Inbox placement rate (${inboxRate}%) is below target. Focus on sender reputation and list hygiene.`,
    ],
    [
      authFailed > 0,
      'warning',
      undefined,
      `${authFailed} test(s) failed authentication. Verify SPF, DKIM, and DMARC records are properly configured.`,
    ],
    [
      gmail !== undefined && gmail.total > 0 && gmail.promoRate > 30,
      'info',
      undefined,
      `Gmail Promotions tab placement at ${gmail?.promoRate}%. Use plain text formatting and reduce marketing language to reach primary inbox.`,
    ],
    [
      missingCount > 2,
      'warning',
      undefined,
      `${missingCount} tests show emails missing entirely. Investigate hard bounces and blocklisting.`,
    ],
  ])
  return lines.length
    ? lines
    : adviceOf([
        [
          true,
          'success',
          undefined,
          'Inbox placement rates are healthy across all tested providers. Continue monitoring regularly.',
        ],
      ])
}

// ---------------------------------------------------------------- how fast mail goes out

interface Hour {
  /**
   * The hour of the day, which `clock` pads as it stands: 9 becomes 09:00. Each hour should come
   * once, because entries with sends are counted against 24.
   */
  hour: number
  sent: number
}
interface Job {
  name: string
  sent: number
  minutes: number
}

/**
 * Less than a minute counts as a full one, which avoids dividing by zero and inflated speeds: 90
 * mails in half a minute are 90 a minute, not 180.
 */
export const sendsPerMinute = ({ sent, minutes }: Job) => roundTo(sent / Math.max(minutes, 1), 1)
const clock = (hour: number) => `${String(hour).padStart(2, '0')}:00`

export function velocityInsights(
  counts: SendCounts,
  hours: readonly Hour[],
  fastest: Job | undefined,
) {
  // Has to come before the peak is sought: `reduce` without a starting value throws on an empty
  // list. Once something was sent, `hours` must therefore hold at least one entry.
  if (counts.sent === 0) return []
  const { deliveryRate, bounceRate } = deliveryRates(counts)
  // A later hour must beat the peak outright, so of equal hours the first in the list stays.
  const peak = hours.reduce((top, hour) => (hour.sent > top.sent ? hour : top))
  // Counts hours absent from the list as silent too. With sends in 5 hours it is 19, which is over
  // 16, and the text turns it back into 5.
  const silent = 24 - hours.filter(({ sent }) => sent > 0).length
  // 0 also stands for having no job at all, which is why the slow row asks for `fastest` itself
  // before it compares the speed.
  const speed = fastest ? sendsPerMinute(fastest) : 0
  const lines = adviceOf([
    [
      peak.sent > 0,
      'info',
      `Peak Hour: ${clock(peak.hour)}`,
      `Peak throughput is at ${clock(peak.hour)} with ${peak.sent} sends. Schedule high-priority campaigns around this window for optimal delivery.`,
    ],
    [
      [
        speed > 10,
        'success',
        undefined,
        `"${fastest?.name}" achieved ${speed} sends/min — your fastest campaign. This throughput level indicates healthy infrastructure.`,
      ],
      [
        fastest !== undefined && speed < 1,
        'warning',
        undefined,
        `Slowest velocity detected: "${fastest?.name}" at ${speed} sends/min. Consider batching optimizations or checking rate limits.`,
      ],
    ],
    [
      deliveryRate < 95,
      'warning',
      undefined,
      `Overall delivery rate (${deliveryRate}%) is below target. High velocity with low delivery may indicate throttling by ISPs.`,
    ],
    [
      silent > 16,
      'info',
      undefined,
      `Sends are concentrated in ${24 - silent} hours. Spreading sends across more hours can reduce ISP throttling.`,
    ],
    [
      bounceRate > 3,
      'warning',
      undefined,
      `Bounce rate during sends is ${bounceRate}%. High-velocity sending to stale lists amplifies bounce impact.`,
    ],
  ])
  return lines.length
    ? lines
    : adviceOf([
        [
          true,
          'success',
          undefined,
          'Send velocity and throughput are within healthy ranges. Infrastructure is performing well.',
        ],
      ])
}

// ---------------------------------------------------------------- what happens right now

/** Enough of an address to know it by, and not to copy it. */
export function maskEmail(address: string): string {
  // Without an @ there is no second part, and the text is returned whole. Up to three characters
  // before the @ stay as they are; from four on the first three are followed by dots, so 'anna'
  // becomes 'ann•••' and 'bo' remains.
  const [local = '', domain] = address.split('@')
  if (domain === undefined) return address
  return `${local.length > 3 ? `${local.slice(0, 3)}•••` : local}@${domain}`
}

interface StreamEvent {
  kind: string
  at: string
  campaign_name: string | null
}

/**
 * Opens and sends of these events belong to different mails, so that a share of one in the other would say nothing.
 */
export function buildStreamInsights(events: readonly StreamEvent[], now = Date.now()) {
  const count = (kind: string) => events.filter((event) => event.kind === kind).length
  // Strictly less than 3,600,000 milliseconds, one hour, before `now`. An `at` that cannot be
  // parsed gives NaN, and that comparison is false, so the event is left out here but still counts
  // by kind and campaign.
  const lastHour = events.filter(({ at }) => now - Date.parse(at) < 3_600_000).length
  const campaigns = new Map<string, number>()
  for (const { campaign_name: name } of events) {
    // Events without a campaign name are passed over, so null can never be named the most active.
    if (name) campaigns.set(name, (campaigns.get(name) ?? 0) + 1)
  }
  // Sorting is stable and the map keeps the order of first appearance, so of two equally busy
  // campaigns the one met first wins. With no named campaign `top` is undefined and its row is
  // dropped.
  const [top] = [...campaigns].sort(([, a], [, b]) => b - a)
  return adviceOf([
    [
      lastHour > 20,
      'info',
      undefined,
      // Of more than were read, nobody knows how many there are.
      `High activity: ${lastHour}${lastHour === events.length ? ' or more' : ''} events in the last hour.`,
    ],
    [
      count('unsubscribed') > 3,
      'warning',
      undefined,
      `${count('unsubscribed')} unsubscribes detected. Review campaign content and frequency.`,
    ],
    [
      count('clicked') > 5,
      'success',
      undefined,
      `${count('clicked')} link clicks recorded — your CTAs are working.`,
    ],
    [top !== undefined, 'info', undefined, `Most active: "${top?.[0]}" with ${top?.[1]} events.`],
  ])
}
