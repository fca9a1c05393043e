/*
 * Works out which traits and lengths of subject lines go along with more opens. bySubject first
 * splits campaigns that tested several lines into one entry per line; analyseSubjects then
 * measures each entry and compares those with a trait to those without; subjectInsights puts the
 * clearest differences into words. Entries keep the shape of CampaignResult, so campaigns with and
 * without tests run through the same steps. The figures show what goes together, not what causes
 * it.
 */
import { adviceOf } from '#lib/advice.ts'
import { noSends, percent, type SendCounts, sendRates, sumCounts } from '#lib/marketing/rates.ts'
import { roundTo } from '#lib/number.ts'
import type { CampaignResult } from './campaignRules.ts'

/**
 * The word boundaries keep "now" from matching inside "nowhere". The dot in "don.t" accepts a
 * straight or a curly apostrophe. Without the g flag, test keeps no position between calls, so the
 * one expression can be shared.
 */
const urgent =
  /\b(now|today|tonight|hurry|last chance|ends|ending|final|urgent|limited|only \d+|hours? left|deadline|don.t miss)\b/i

/** What a subject line can have about it, by the names under which people know it. */
export const subjectTraits = [
  { label: 'Emoji', has: (text: string) => /\p{Extended_Pictographic}/u.test(text) },
  { label: 'Question', has: (text: string) => /[?？]/.test(text) },
  { label: 'Urgency', has: (text: string) => urgent.test(text) },
  { label: 'Personalized', has: (text: string) => /\{\{.+?\}\}/.test(text) },
  { label: 'Numbers', has: (text: string) => /\d/.test(text) },
  { label: 'Exclamation', has: (text: string) => /[!！]/.test(text) },
]

/**
 * Both ends are inclusive. Lengths are whole numbers, so the step from 20 to 21 leaves no gap.
 */
const buckets: [range: string, from: number, to: number][] = [
  ['0-20', 0, 20],
  ['21-40', 21, 40],
  ['41-60', 41, 60],
  ['61-80', 61, 80],
  ['81+', 81, Number.POSITIVE_INFINITY],
]

/** As people count characters: an emoji is one. */
const lengthOf = (text: string) => [...new Intl.Segmenter().segment(text)].length

/** Fewer campaigns or mails say nothing about a trait. */
const fewestCampaigns = 3
/**
 * Counted in delivered mails, and for each side of a comparison by itself.
 */
const fewestMails = 200

interface Tried {
  campaign_id: string
  variants: readonly {
    subject: string
    sends: number
    opens: number
    clicks: number
    bounces: number
    unsubscribes: number
    is_chosen: boolean
  }[]
}

/**
 * Campaigns by what their readers saw: one that tried several subject lines stands once for each. Whoever was not part
 * of the test got the chosen one.
 */
export function bySubject(sent: readonly CampaignResult[], tests: readonly Tried[]) {
  return sent.flatMap((campaign): CampaignResult[] => {
    // Gathers the variants of all tests that belong to this campaign.
    const tried = tests
      .filter(({ campaign_id }) => campaign_id === campaign.id)
      .flatMap(({ variants }) => variants)
    if (tried.length === 0) return [campaign]
    // Stays undefined when no variant is chosen yet; then the entries cover the tested mails
    // alone.
    const chosen = tried.find(({ is_chosen }) => is_chosen)?.subject
    // Keyed by subject, so variants with the same line are added up into one entry instead of
    // competing.
    const lines = new Map<string, SendCounts>()
    for (const { subject, sends, opens, clicks, bounces, unsubscribes } of tried) {
      // Variants report no deliveries or complaints. Deliveries follow from sends less bounces;
      // complaints are 0 here, so those of the campaign all fall to the chosen line below.
      const counts: SendCounts = {
        sent: sends,
        delivered: sends - bounces,
        opened: opens,
        clicked: clicks,
        bounced: bounces,
        unsubscribed: unsubscribes,
        complained: 0,
      }
      lines.set(subject, sumCounts([lines.get(subject) ?? noSends, counts]))
    }
    // The chosen line gets the campaign's totals less what the other lines used. Of 10,000 mails
    // with two lines tested on 1000 each, the other keeps 1000 and the chosen one gets 9000: its
    // own test and the 8000 sent afterwards. It is removed from the map first, or its test mails
    // would be subtracted too.
    if (chosen !== undefined) {
      lines.delete(chosen)
      const others = sumCounts([...lines.values()])
      const rest = Object.keys(noSends).map((key) => {
        const name = key as keyof SendCounts
        return [name, campaign[name] - others[name]]
      })
      lines.set(chosen, Object.fromEntries(rest) as SendCounts)
    }
    // The place makes ids unique among the lines of one campaign. Counts and rates are spread
    // after the campaign to replace its totals.
    return [...lines].map(([subject, counts], place) => ({
      ...campaign,
      id: `${campaign.id} ${place}`,
      subject,
      ...counts,
      ...sendRates(counts),
    }))
  })
}

/** How the subject lines of campaigns, and what they have about them, go with their opens. */
export function analyseSubjects(sent: readonly CampaignResult[]) {
  const lines = sent
    .filter(({ subject, delivered }) => subject?.trim() && delivered > 0)
    .map((campaign) => {
      const subject = campaign.subject!.trim()
      return {
        ...campaign,
        subject,
        length: lengthOf(subject),
        traits: subjectTraits.filter(({ has }) => has(subject)).map(({ label }) => label),
      }
    })
  // Pooled over the mails of all lines, so big campaigns weigh more than small ones.
  const baseline = sendRates(sumCounts(lines)).openRate
  // Splits the lines in two and sets their pooled rates side by side. isKnown needs enough
  // campaigns and mails on both sides, since a trait that nearly all lines share has nothing to be
  // compared with.
  const compare = (label: string, has: (line: (typeof lines)[number]) => boolean) => {
    const own = lines.filter(has)
    const others = lines.filter((line) => !has(line))
    const [withIt, without] = [own, others].map((each) => sendRates(sumCounts(each)))
    const isKnown = [own, others].every(
      (each) => each.length >= fewestCampaigns && sumCounts(each).delivered >= fewestMails,
    )
    // Lift is relative to the lines without the trait, delta is in points from the baseline: 24%
    // with, 20% without and a baseline of 21% give a lift of 20 and a delta of 3. Lift is 0 where
    // the others have no opens to divide by.
    return {
      label,
      campaigns: own.length,
      openRate: withIt!.openRate,
      clickRate: withIt!.clickRate,
      lift: without!.openRate
        ? roundTo(((withIt!.openRate - without!.openRate) / without!.openRate) * 100, 1)
        : 0,
      delta: roundTo(withIt!.openRate - baseline, 1),
      isKnown,
    }
  }
  // Sorting in place is harmless to the caller, as lines is an array made here.
  return {
    lines: lines.sort((a, b) => b.openRate - a.openRate),
    baseline,
    averageLength: Math.round(
      lines.reduce((sum, { length }) => sum + length, 0) / Math.max(lines.length, 1),
    ),
    traits: [
      ...subjectTraits.map(({ label }) => compare(label, ({ traits }) => traits.includes(label))),
      compare('Short', ({ length }) => length <= 30),
      compare('Long', ({ length }) => length > 60),
      compare('Preheader', ({ preheader }) => Boolean(preheader?.trim())),
    ],
    buckets: buckets.map(([range, from, to]) => {
      const own = lines.filter(({ length }) => length >= from && length <= to)
      const { opened, delivered } = sumCounts(own)
      return { range, count: own.length, openRate: own.length ? percent(opened, delivered) : 0 }
    }),
  }
}

export function subjectInsights({
  traits,
  buckets: lengths,
  lines,
}: ReturnType<typeof analyseSubjects>) {
  const known = traits.filter(({ isKnown }) => isKnown).sort((a, b) => b.lift - a.lift)
  const [best] = known
  // With a single known trait this is the same entry as best, but its lift can't be both at least
  // 2 and at most -2.
  const worst = known.at(-1)
  const tried = lengths.filter(({ count }) => count >= fewestCampaigns)
  const [length] = tried.toSorted((a, b) => b.openRate - a.openRate)
  // The texts are built even where their condition is false, hence the optional access to entries
  // that may not exist.
  return adviceOf([
    [
      best !== undefined && best.lift >= 2,
      'success',
      undefined,
      `${best?.label} goes with ${best?.lift}% more opens. Use it where it fits.`,
    ],
    [
      worst !== undefined && worst.lift <= -2,
      'warning',
      undefined,
      `${worst?.label} goes with ${-(worst?.lift ?? 0)}% fewer opens. Try some without.`,
    ],
    [
      // A single one isn't the best of any.
      tried.length > 1,
      'info',
      undefined,
      `Subject lines of ${length?.range} characters are opened most (${length?.openRate}%).`,
    ],
    [
      lines.length > 0 && known.length === 0 && tried.length < 2,
      'info',
      undefined,
      'A few more campaigns are needed before anything can be said about your subject lines.',
    ],
  ])
}
