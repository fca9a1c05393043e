import type { MailThread } from '../records/mail.ts'
import { t } from '../texts/useMailLocale.tsx'

export type FollowUpState = 'overdue' | 'due_soon' | 'waiting'

/** How long somebody has let a letter wait, against the time in which its writer expects an answer. */
export function followUpState(hours: number, expected: number): FollowUpState {
  if (!(expected > 0 && Number.isFinite(expected))) return 'waiting'
  const share = hours / expected
  return share >= 1.5 ? 'overdue' : share >= 0.8 ? 'due_soon' : 'waiting'
}

/** "22h left", "6h overdue". */
export function formatTimeLeft(hours: number, expected: number): string {
  const left = expected - hours
  const size = Math.abs(left)
  const [unit, n] =
    size < 1
      ? (['minutes', size * 60] as const)
      : size < 24
        ? (['hours', size] as const)
        : (['days', size / 24] as const)
  return t(`followups.${left > 0 ? 'left' : 'over'}.${unit}`, { n: Math.round(n) })
}

const hour = 3_600_000

/** Where a thread stands of whose answer somebody wants to be reminded. */
export function followUpOf(
  { remind_at, remind_days }: Pick<MailThread, 'remind_at' | 'remind_days'>,
  now = Date.now(),
) {
  if (!remind_at || !remind_days) return undefined
  const expected = remind_days * 24
  const hours = (now - Date.parse(remind_at)) / hour + expected
  return { state: followUpState(hours, expected), timeLeft: formatTimeLeft(hours, expected) }
}
