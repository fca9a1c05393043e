/*
 * Turns the counts and rates of campaigns into grades, scores and written advice, without fetching
 * or storing anything. Three ways of judging stand side by side: against the workspace's own
 * average and a fixed industry table, against each other, and along the way from sent to clicked.
 * In each, one function works out numbers and an insights function puts them into words through
 * adviceOf, as with benchmarkCampaigns and benchmarkInsights. The insights functions for
 * benchmarks and the score matrix take the result of their partner, so that one has to run first.
 * Rates are percentages from 0 to 100, not fractions.
 */
import { adviceOf } from '#lib/advice.ts'
import { percent, type SendCounts } from '#lib/marketing/rates.ts'
import { roundTo, sum } from '#lib/number.ts'

/** A campaign with what became of its mails. */
export interface CampaignResult extends SendCounts {
  id: string
  name: string
  /**
   * Null or blank leaves the campaign out of the subject line analysis, which trims before it
   * looks.
   */
  subject: string | null
  preheader: string | null
  type: string
  channel: string
  template_id: string | null
  status: string
  sent_at: string | null
  /**
   * These rates travel beside the counts they come from, so whoever replaces the counts must
   * replace the rates too, as bySubject does by spreading sendRates(counts) last. overSent gives
   * openRate and clickRate anew with sent as the base, so the same field name can hold another
   * figure after that merge.
   */
  openRate: number
  clickRate: number
  bounceRate: number
  unsubscribeRate: number
  clickToOpenRate: number
}

/**
 * Unweighted: a campaign of 100 mails counts as much as one of 100,000. The floor of 1 keeps an
 * empty list from dividing by zero.
 */
const mean = (values: readonly number[]) => roundTo(sum(values) / Math.max(values.length, 1), 1)
/**
 * Ties keep the earlier item, because only a strictly greater value replaces the best. There is no
 * starting value, so reduce throws on an empty list; callers return early or pass a list that has
 * entries.
 */
const highest = <Item>(items: readonly Item[], by: (item: Item) => number) =>
  items.reduce((best, item) => (by(item) > by(best) ? item : best))
const quoted = ({ name }: { name: string }) => `"${name}"`

// ---------------------------------------------------------------- against others

export const industryBenchmarks = [
  {
    label: 'All Industries',
    openRate: 21.5,
    clickRate: 2.7,
    bounceRate: 1.06,
    clickToOpenRate: 10.5,
  },
  { label: 'E-commerce', openRate: 18.3, clickRate: 2.1, bounceRate: 0.8, clickToOpenRate: 8.8 },
  { label: 'SaaS/Tech', openRate: 22.7, clickRate: 3.2, bounceRate: 1.1, clickToOpenRate: 12.1 },
  {
    label: 'Media/Publishing',
    openRate: 24.2,
    clickRate: 3.8,
    bounceRate: 0.6,
    clickToOpenRate: 14.2,
  },
  { label: 'Education', openRate: 28.5, clickRate: 4.1, bounceRate: 1.2, clickToOpenRate: 13.5 },
  { label: 'Non-profit', openRate: 26.8, clickRate: 3.4, bounceRate: 0.9, clickToOpenRate: 11.8 },
  { label: 'Healthcare', openRate: 23.4, clickRate: 2.9, bounceRate: 1.4, clickToOpenRate: 10.2 },
  { label: 'Finance', openRate: 20.1, clickRate: 2.4, bounceRate: 1.3, clickToOpenRate: 9.6 },
]
/**
 * Taken from the table itself, so a rate added there must also be averaged in benchmarkCampaigns,
 * and exist as a number on CampaignResult, before the code compiles.
 */
export type Benchmark = Omit<(typeof industryBenchmarks)[number], 'label'>

/**
 * Lower bounds are inclusive: 80 is an A and 79 a B. Since a campaign counts itself in its
 * percentile, the last of five gets 1/5 = 20 and a D, while the last of six gets 17 and an F.
 */
export const percentileGrade = (percentile: number) =>
  percentile >= 80
    ? 'A'
    : percentile >= 60
      ? 'B'
      : percentile >= 40
        ? 'C'
        : percentile >= 20
          ? 'D'
          : 'F'

/** Each campaign's place among those of its own workspace, the best first. */
export function benchmarkCampaigns(sent: readonly CampaignResult[]) {
  // A mean of the campaigns' rates, not a rate over their pooled mails: 20% and 30% give 25%
  // whatever their sizes.
  const average: Benchmark = {
    openRate: mean(sent.map(({ openRate }) => openRate)),
    clickRate: mean(sent.map(({ clickRate }) => clickRate)),
    bounceRate: mean(sent.map(({ bounceRate }) => bounceRate)),
    clickToOpenRate: mean(sent.map(({ clickToOpenRate }) => clickToOpenRate)),
  }
  const campaigns = sent
    .map((campaign) => {
      // The campaign itself and its ties count as below, so the best reaches 100 and none gets 0.
      // With open rates of 10, 20, 20 and 30, both campaigns at 20 get 3/4 = 75, a B, and the one
      // at 30 gets 100.
      const below = sent.filter(({ openRate }) => openRate <= campaign.openRate).length
      const percentile = Math.round((below / sent.length) * 100)
      // Difference in percentage points, not relative: 25.4 against an average of 21.5 gives 3.9.
      // For bounces the sign is turned, so 0.5 against 1.2 becomes +0.7 and positive means better
      // on each scale. Subtracting from 0 there, rather than negating, avoids a -0 when both are
      // equal.
      const ahead = (key: keyof Benchmark) => roundTo(campaign[key] - average[key], 1)
      return {
        ...campaign,
        percentile,
        grade: percentileGrade(percentile),
        ahead: {
          openRate: ahead('openRate'),
          clickRate: ahead('clickRate'),
          clickToOpenRate: ahead('clickToOpenRate'),
          // Fewer that come back are better.
          bounceRate: 0 - ahead('bounceRate'),
        },
      }
    })
    .sort((a, b) => b.percentile - a.percentile)
  // The campaigns are a new, sorted array, and the list passed in keeps its order.
  // benchmarkInsights relies on the sorting to find its top performer.
  return { average, campaigns }
}

/**
 * Sets the workspace's averages against the industry's and leaves a band in between where nothing
 * is said. Open rates draw praise above 21.5 × 1.1 = 23.65 and a warning below 21.5 × 0.8 = 17.2;
 * click rates do so above 3.105 and below 1.89.
 */
export function benchmarkInsights({ average, campaigns }: ReturnType<typeof benchmarkCampaigns>) {
  const [top] = campaigns
  // Taken by position, so the entry for all industries has to stay first in the table.
  const usual = industryBenchmarks[0]!
  // Without campaigns the averages are 0, which would otherwise set off the warnings about low
  // open and click rates.
  if (!top) return []
  const { openRate, clickRate, bounceRate } = average
  const failed = campaigns.filter(({ grade }) => grade === 'F').length
  return adviceOf([
    [
      [
        openRate > usual.openRate * 1.1,
        'success',
        'Above-average open rates',
        `Your ${openRate}% open rate beats the industry average of ${usual.openRate}%. Your subject lines are performing well.`,
      ],
      [
        openRate < usual.openRate * 0.8,
        'warning',
        'Open rates below benchmark',
        `Your ${openRate}% open rate is below the industry average of ${usual.openRate}%. Try A/B testing subject lines and optimizing send times.`,
      ],
    ],
    [
      [
        clickRate > usual.clickRate * 1.15,
        'success',
        'Strong click-through rates',
        `Your ${clickRate}% click rate exceeds the ${usual.clickRate}% industry benchmark. Your content is driving action.`,
      ],
      [
        clickRate < usual.clickRate * 0.7,
        'warning',
        'Click rates need improvement',
        `At ${clickRate}%, your click rate trails the ${usual.clickRate}% benchmark. Consider stronger CTAs and more relevant content.`,
      ],
    ],
    [
      campaigns.length >= 3,
      'info',
      `Top performer: ${quoted(top)}`,
      `This campaign achieved a ${top.openRate}% open rate and ${top.clickRate}% click rate, ranking in the ${top.percentile}th percentile.`,
    ],
    [
      campaigns.length >= 5 && failed >= 2,
      'warning',
      'Inconsistent performance',
      `${failed} campaigns scored an F grade. Review their audiences and content for patterns to avoid.`,
    ],
    [
      bounceRate > 2,
      'warning',
      'High bounce rate',
      `Your ${bounceRate}% bounce rate exceeds the 2% threshold. Clean your subscriber list to improve deliverability.`,
    ],
  ])
}

// ---------------------------------------------------------------- against each other

/** Shares of all mails that were sent, as those who compare campaigns take them. */
export const overSent = (campaign: CampaignResult) => ({
  openRate: percent(campaign.opened, campaign.sent),
  clickRate: percent(campaign.clicked, campaign.sent),
  deliveryRate: percent(campaign.delivered, campaign.sent),
})

/**
 * Speaks about differences within the chosen set, so it needs at least two campaigns. Its open
 * rates are shares of sent mails, while the bounce and click-to-open rates are those the campaigns
 * came with.
 */
export function compareInsights(campaigns: readonly CampaignResult[]) {
  if (campaigns.length < 2) return []
  // The order of the spreads matters: overSent comes last, so its openRate and clickRate win over
  // the campaign's own. With 1000 sent, 900 delivered and 270 opened, the open rate here is 27%.
  const rates = campaigns.map((campaign) => ({ ...campaign, ...overSent(campaign) }))
  const best = highest(rates, ({ openRate }) => openRate)
  // In percentage points and never negative: 42% and 30% give 12, enough for the first insight,
  // which needs more than 10.
  const spread = best.openRate - Math.min(...rates.map(({ openRate }) => openRate))
  const keen = highest(rates, ({ clickToOpenRate }) => clickToOpenRate)
  const bouncing = rates.filter(({ bounceRate }) => bounceRate > 3)
  const sizes = rates.map(({ sent }) => sent)
  // Largest volume over smallest: 12,000 against 2,000 gives 6 and brings the note about unequal
  // volume. The floor of 1 prevents a division by zero when a campaign has sent nothing.
  const ratio = Math.max(...sizes) / Math.max(Math.min(...sizes), 1)
  const insights = adviceOf([
    [
      spread > 10,
      'success',
      undefined,
      `${quoted(best)} outperforms by ${spread.toFixed(1)}pp in open rate. Study its subject line and send time for insights.`,
    ],
    [
      keen.clickToOpenRate > 15,
      'success',
      undefined,
      `${quoted(keen)} has strong click-to-open ratio (${keen.clickToOpenRate}%), indicating compelling content. Consider replicating its CTA strategy.`,
    ],
    [
      bouncing.length > 0,
      'warning',
      undefined,
      `${bouncing.map(quoted).join(', ')} ${bouncing.length === 1 ? 'has' : 'have'} elevated bounce rate(s). Review audience list hygiene.`,
    ],
    [
      ratio > 5,
      'info',
      undefined,
      `Large volume difference between campaigns (${ratio.toFixed(0)}x). Performance comparison may not be statistically equivalent.`,
    ],
    [
      rates.every(({ openRate }) => openRate > 20),
      'success',
      undefined,
      'All compared campaigns show healthy open rates (>20%). Your audience targeting is effective.',
    ],
  ])
  // When no condition holds, one general remark takes the place of an empty list. Fewer than two
  // campaigns have already returned without it.
  return insights.length
    ? insights
    : adviceOf([
        [
          true,
          'info',
          undefined,
          'Campaigns show similar performance. Consider A/B testing subject lines or send times to find optimization opportunities.',
        ],
      ])
}

/**
 * Places a value between the least and the most on a scale from 0 to 100: 30 between 20 and 60
 * gives 25. Values outside the range are held at its ends.
 */
export function normalizeScore(value: number, least: number, most: number): number {
  // Equal ends would divide by zero. The middle says that the values don't tell the campaigns
  // apart.
  if (most === least) return 50
  return Math.round(Math.min(100, Math.max(0, ((value - least) / (most - least)) * 100)))
}

/** Scores campaigns against each other on four scales; the highest of all together leads. */
export function scoreMatrix(campaigns: readonly CampaignResult[]) {
  // From here on openRate and clickRate are shares of sent mails, and deliveryRate is added.
  const rates = campaigns.map((campaign) => ({ ...campaign, ...overSent(campaign) }))
  // The scores are relative to the campaigns passed in, so adding or removing one can change those
  // of the others. The 1 among the candidates for the top matters when all values are 0: they then
  // score 0 instead of the 50 that equal values get.
  const scale = (of: (campaign: (typeof rates)[number]) => number) => {
    const values = rates.map(of)
    return values.map((value) => normalizeScore(value, Math.min(...values), Math.max(...values, 1)))
  }
  const reach = scale(({ sent }) => sent)
  const engagement = scale(({ openRate }) => openRate)
  const delivery = scale(({ deliveryRate }) => deliveryRate)
  const clickthrough = scale(({ clickToOpenRate }) => clickToOpenRate)
  // Each scale returns its scores in the order of rates, which is what lets the index i join them.
  // The result keeps the order of the input, so callers sort by overall themselves.
  return rates.map((campaign, i) => {
    const scores = {
      reach: reach[i]!,
      engagement: engagement[i]!,
      delivery: delivery[i]!,
      clickthrough: clickthrough[i]!,
    }
    // The weights add up to 1, which keeps overall between 0 and 100. Reach 50, engagement 100,
    // delivery 50 and clickthrough 0 give 10 + 35 + 10 + 0 = 55.
    return {
      ...campaign,
      scores,
      overall: Math.round(
        0.2 * scores.reach +
          0.35 * scores.engagement +
          0.2 * scores.delivery +
          0.25 * scores.clickthrough,
      ),
    }
  })
}

export function matrixInsights(campaigns: ReturnType<typeof scoreMatrix>) {
  if (campaigns.length < 2) return []
  const winner = highest(campaigns, ({ overall }) => overall)
  const opens = highest(campaigns, ({ openRate }) => openRate)
  // Kept as the same object as in campaigns, not a copy, because the advice below compares opens
  // and clicks by identity to see whether one campaign leads both.
  const clicks = highest(campaigns, ({ clickRate }) => clickRate)
  const spread = opens.openRate - Math.min(...campaigns.map(({ openRate }) => openRate))
  // Negating the rate makes highest return the lowest delivery rate; a tie goes to the earlier
  // campaign.
  const weakest = highest(campaigns, ({ deliveryRate }) => -deliveryRate)
  // Looks at two of the four scores only, and engagement wins a tie.
  const strength =
    winner.scores.engagement >= winner.scores.clickthrough ? 'engagement' : 'click-through'
  // The spread is rounded before it is held against 10, so that choice and text agree: 10.04 is
  // shown as 10.0 and falls to the second wording, which has the condition true and serves as the
  // fallback.
  return adviceOf([
    [
      true,
      'success',
      undefined,
      `${quoted(winner)} is the overall winner with a score of ${winner.overall}/100 — strongest in ${strength}.`,
    ],
    [
      opens !== clicks,
      'info',
      undefined,
      `Best opens (${quoted(opens)} at ${opens.openRate}%) and best clicks (${quoted(clicks)} at ${clicks.clickRate}%) come from different campaigns — study what each does right.`,
    ],
    [
      [
        roundTo(spread, 1) > 10,
        'info',
        undefined,
        `Open rate varies by ${spread.toFixed(1)} percentage points — there's a clear differentiation in subject line or audience quality.`,
      ],
      [
        true,
        'info',
        undefined,
        `Open rates are within ${spread.toFixed(1)}pp — campaigns perform similarly on first impressions.`,
      ],
    ],
    [
      weakest.deliveryRate < 95,
      'warning',
      undefined,
      `${quoted(weakest)} has a ${weakest.deliveryRate}% delivery rate — check for list quality issues or bouncing domains.`,
    ],
  ])
}

// ---------------------------------------------------------------- on the way from sent to clicked

/**
 * The stages of a mail's way, from sent to clicked and on to purchases where a shop reports them, each with its part of all
 * and what was lost since the one before.
 */
export function funnelStages({ sent, delivered, opened, clicked }: SendCounts, converted?: number) {
  // Carries the count of the stage before through the map, so the stages have to be visited in
  // order.
  let previous = sent
  const counts = { Sent: sent, Delivered: delivered, Opened: opened, Clicked: clicked }
  // Object.entries keeps the order in which these keys were written, and that is the order of the
  // funnel. Spreading false adds nothing, so Converted is missing when undefined, but a shop
  // reporting 0 purchases still gets the stage.
  return Object.entries({
    ...counts,
    ...(converted !== undefined && { Converted: converted }),
  }).map(([label, count], place) => {
    // Measured against the stage before, while pct is measured against sent. With 1000 sent, 950
    // delivered and 380 opened, the opened stage has a pct of 38 and a dropoff of 570/950 = 60.
    // The first stage, and one that follows an empty stage, gets 0.
    const dropoff = place && previous ? percent(previous - count, previous) : 0
    // Must come after the dropoff, which still needs the old value.
    previous = count
    return { label, count, pct: percent(count, sent), dropoff }
  })
}

/**
 * Pass countsOpens as false to silence the advice on open rates and on the stage that loses most.
 */
export function funnelInsights(counts: SendCounts, countsOpens = true) {
  if (counts.sent === 0) return []
  const stages = funnelStages(counts)
  const delivery = (counts.delivered / counts.sent) * 100
  // Picks Opened by its position in funnelStages, so a stage put in before it would shift this. It
  // is a share of sent mails.
  const opened = stages[2]!.pct
  // Clicks among those who opened, unlike the open rate above. Without opens it is 0, and the
  // advice asks for opens first, so that 0 is not taken for poor content.
  const clicked = counts.opened ? (counts.clicked / counts.opened) * 100 : 0
  // Sent has a dropoff of 0 and comes first, so it is picked only if no later stage lost more than
  // that.
  const lost = highest(stages, ({ dropoff }) => dropoff)
  return adviceOf(
    [
      [
        [
          delivery >= 98,
          'success',
          'Excellent Deliverability',
          `${delivery.toFixed(1)}% delivery rate. Your sender reputation is strong.`,
        ],
        [
          delivery < 95,
          'warning',
          'Deliverability Concern',
          `${delivery.toFixed(1)}% delivery rate is below industry standard. Check for bounces and list hygiene.`,
        ],
      ],
      [
        [
          countsOpens && opened >= 25,
          'success',
          'Strong Open Rate',
          `${opened}% open rate exceeds the 20% industry benchmark. Your subject lines are working.`,
        ],
        [
          countsOpens && opened < 15,
          'warning',
          'Improve Subject Lines',
          `${opened}% open rate is below average. A/B test subject lines and preview text.`,
        ],
      ],
      [
        [
          counts.opened > 0 && clicked >= 15,
          'success',
          'High Click-to-Open',
          `${clicked.toFixed(1)}% CTOR shows your content resonates with readers who open.`,
        ],
        [
          counts.opened > 0 && clicked < 5,
          'info',
          'Content Needs Work',
          `${clicked.toFixed(1)}% CTOR — try clearer CTAs, better content hierarchy, and more compelling copy.`,
        ],
      ],
      [
        countsOpens && lost.dropoff > 30,
        'info',
        `Focus: ${lost.label} Stage`,
        `${lost.dropoff}% dropoff at this stage represents your biggest optimization opportunity.`,
      ],
    ],
    4,
  )
}

/** How many of the best campaigns in a row did well. */
export function strongStreak(ranked: readonly { openRate: number; clickRate: number }[]): number {
  // One good rate is enough: the streak ends at the first campaign under 30% opens and under 8%
  // clicks alike. Open rates of 45, 33 and 20 with click rates of 5, 2 and 3 give 2. The list must
  // come ranked, because later campaigns are not looked at.
  const end = ranked.findIndex(({ openRate, clickRate }) => openRate < 30 && clickRate < 8)
  // findIndex gives -1 when nothing ends the streak, and then it spans the whole list, 0 for an
  // empty one.
  return end < 0 ? ranked.length : end
}
