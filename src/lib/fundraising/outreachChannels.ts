/*
 * Tallies fundraising outreach by channel in two ways: modelled from the size of a sample
 * pipeline, or counted from logged activities and letters. The count groups activities by
 * investor, finds the first day each was reached over a channel, and looks for answers and
 * meetings from that day on. Both ways give the same four channels in the same order. A fixed grid
 * of scores by day and hour stands beside them and takes no data.
 */
import type { Day } from '#lib/day.ts'
import { percentOfWhole } from '#lib/number.ts'
import { type FundraiseActivity, type FundraiseInvestor, stageIndex } from './records.ts'

export interface OutreachChannel {
  channel: string
  sent: number
  /** Missing where nobody can tell. */
  opened?: number
  replied: number
  meetings: number
}

/** How a sample's pipeline would have come about. Real rounds count their own letters and calls. */
export function modelOutreachChannels(
  investors: readonly Pick<FundraiseInvestor, 'stage'>[],
): (OutreachChannel & { opened: number })[] {
  const all = investors.length
  const reached = investors.filter(({ stage }) => stage !== 'identified').length
  const met = investors.filter(({ stage }) => stageIndex(stage) >= 3).length
  // Sent and opened are multiplied by the number of investors, replied by those past identified,
  // and meetings by those at first_meeting or later. Ten investors give Email 24 sent and 18
  // opened.
  const factors = [
    ['Email', 2.4, 1.8, 1, 0.6],
    ['LinkedIn', 1.2, 0.9, 0.7, 0.25],
    ['Warm Intro', 0.5, 0.48, 0.9, 0.8],
    ['Cold Call', 0.3, 0.3, 0.15, 0.1],
  ] as const
  return factors.map(([channel, sent, opened, replied, meetings]) => ({
    channel,
    sent: Math.round(sent * all),
    opened: Math.round(opened * all),
    replied: Math.round(replied * reached),
    meetings: Math.round(meetings * met),
  }))
}

interface SentLetter {
  investor_id: string
  opens: number | null
  replies: number | null
}

const channels: readonly (readonly [string, readonly string[]])[] = [
  ['Email', ['email_sent']],
  ['LinkedIn', ['message']],
  ['Warm Intro', ['intro']],
  ['Cold Call', ['call']],
]
const meetings = ['meeting', 'video_call', 'coffee']

/** Of the investors written to or called: who answered, and who was met afterwards. */
export function countOutreachChannels(
  activities: readonly FundraiseActivity[],
  letters: readonly SentLetter[],
): OutreachChannel[] {
  const ofInvestor = Map.groupBy(
    activities.filter(({ investorId }) => investorId),
    ({ investorId }) => investorId,
  )
  const opened = new Set(letters.flatMap((one) => (one.opens ? one.investor_id : [])))
  // One letter with a number of opens, even 0, is enough for Email to show a figure. If each has
  // null, the field is left out, so that unknown doesn't look like none.
  const isCounted = letters.some(({ opens }) => opens !== null)
  return channels.map(([channel, types]) => {
    // Counts investors, not letters: three email_sent to one investor make one entry, with the
    // earliest day as its start. Somebody reached over two channels is counted in both.
    const touched = [...ofInvestor].flatMap(([id, own]) => {
      const days = own
        .filter(({ type }) => types.includes(type))
        .map(({ date }) => date)
        .sort()
      return days.length > 0 ? [{ id, own, first: days[0] ?? '' }] : []
    })
    // Days are compared as text, which follows the calendar as long as the year comes first. What
    // happens on the day of the first touch counts too.
    const later = (kinds: readonly string[]) =>
      touched.filter(({ own, first }: { own: readonly FundraiseActivity[]; first: Day }) =>
        own.some(({ type, date }) => kinds.includes(type) && date >= first),
      ).length
    return {
      channel,
      sent: touched.length,
      ...(channel === 'Email' &&
        isCounted && { opened: touched.filter(({ id }) => opened.has(id ?? '')).length }),
      replied: later(['email_received', ...meetings]),
      meetings: later(meetings),
    }
  })
}

export const rateOf = (part: number, sent: number): number => Math.round(percentOfWhole(part, sent))

const hours = ['9AM', '10AM', '11AM', '12PM', '2PM', '3PM', '4PM', '5PM']
const scores = {
  Mon: [35, 65, 55, 20, 70, 60, 40, 25],
  Tue: [50, 85, 80, 30, 90, 75, 55, 30],
  Wed: [45, 70, 65, 25, 75, 70, 50, 35],
  Thu: [40, 75, 70, 28, 80, 65, 45, 30],
  Fri: [30, 55, 45, 15, 50, 40, 25, 15],
}

/** When investors are said to read their mail: a rule of thumb, from no source. */
export const bestOutreachTimes = (): { day: string; hour: string; score: number }[] =>
  Object.entries(scores).flatMap(([day, row]) =>
    row.map((score, i) => ({ day, hour: hours[i] ?? '', score })),
  )
