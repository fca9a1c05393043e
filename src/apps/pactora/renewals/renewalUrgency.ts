export const renewalUrgencies = [
  'expired',
  'notice_overdue',
  'critical',
  'urgent',
  'upcoming',
  'planned',
  'auto_renew',
  'no_date',
] as const

export type RenewalUrgency = (typeof renewalUrgencies)[number]

export interface RenewalDates {
  expiration_date: string | null
  auto_renew: boolean
  renewal_notice_date: string | null
}

/** Whole days from a moment until a day begins. */
export const daysUntil = (day: string, now: number): number =>
  Math.ceil((Date.parse(day) - now) / 86_400_000)

/**
 * How soon somebody has to see to a contract. Lists hand over the start of the day, so that what ends today isn't over.
 * `app.renewal_urgency` says the same in the database.
 */
export function classifyRenewalUrgency(
  { expiration_date, auto_renew, renewal_notice_date }: RenewalDates,
  now: number,
): RenewalUrgency {
  if (!expiration_date) return 'no_date'
  if (auto_renew) return 'auto_renew'
  if (Date.parse(expiration_date) < now) return 'expired'
  if (renewal_notice_date && Date.parse(renewal_notice_date) < now) return 'notice_overdue'
  const days = daysUntil(expiration_date, now)
  if (days <= 14) return 'critical'
  if (days <= 30) return 'urgent'
  return days <= 90 ? 'upcoming' : 'planned'
}
