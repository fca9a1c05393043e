import { addDays, type Day, daysBetween } from '#lib/day.ts'
import type { FundraiseActivity, FundraiseInvestor } from '#lib/fundraising/records.ts'
import { contactTypes } from '#lib/fundraising/records.ts'

export interface InvestorMomentumRow {
  investor: FundraiseInvestor
  touchpoints: number
  lastContact: Day
  daysSilent: number
  momentum: 'rising' | 'stable' | 'cooling'
  /** The last fourteen days from today back, and whether somebody was in touch. */
  strip: { day: Day; isTouched: boolean }[]
}

/** How a conversation goes on, from the investor's own contacts, the newest first. Nothing before the first one. */
export function momentumOf(
  investor: FundraiseInvestor,
  activities: readonly FundraiseActivity[],
  today: Day,
): InvestorMomentumRow | undefined {
  const contacts = activities.filter(({ type }) => contactTypes.includes(type))
  const [last] = contacts
  if (!last) return undefined
  const days = new Set(contacts.map(({ date }) => date))
  const within = (from: number, until: number) =>
    contacts.filter(({ date }) => {
      const age = daysBetween(date, today)
      return age >= from && age < until
    }).length
  const [lately, before] = [within(0, 14), within(14, 28)]
  return {
    investor,
    touchpoints: contacts.length,
    lastContact: last.date,
    daysSilent: Math.max(0, daysBetween(last.date, today)),
    momentum: lately > before ? 'rising' : lately < before || lately === 0 ? 'cooling' : 'stable',
    strip: Array.from({ length: 14 }, (_, i) => {
      const day = addDays(today, -i)
      return { day, isTouched: days.has(day) }
    }),
  }
}
