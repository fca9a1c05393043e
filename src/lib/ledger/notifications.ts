import { isEmail } from '../email.ts'
import { isObject, readObject } from '../read.ts'
import { noticeEvents } from './financeEvents.ts'

export interface NoticeChannel {
  key: string
  label: string
  /** What its address is called, where it needs one. */
  target?: string
  placeholder?: string
  /** Whoever knows the address can write there, so it isn't shown again. */
  isSecret?: boolean
  /** Nothing is sent this way yet. */
  isSilent?: boolean
}

export const noticeChannels: readonly NoticeChannel[] = [
  { key: 'in_app', label: 'In-app' },
  { key: 'email', label: 'Email', target: 'Default recipient', placeholder: 'books@example.com' },
  { key: 'browser_push', label: 'Browser push', isSilent: true },
  { key: 'mobile_push', label: 'Mobile push', isSilent: true },
  {
    key: 'slack',
    label: 'Slack',
    target: 'Webhook URL',
    placeholder: 'https://hooks.slack.com/services/…',
    isSecret: true,
  },
  {
    key: 'teams',
    label: 'Microsoft Teams',
    target: 'Webhook URL',
    placeholder: 'https://example.webhook.office.com/…',
    isSecret: true,
  },
]

export interface NotificationSettings {
  channels: Record<string, { enabled: boolean; target: string }>
  events: Record<string, Record<string, boolean>>
  quiet_hours: { enabled: boolean; start: string; end: string }
  digest: { enabled: boolean; frequency: string; day_of_week: number; hour: number }
  escalations: { id: string; event: string; after_hours: number; email: string }[]
}

export const defaultNotificationSettings = (): NotificationSettings => ({
  channels: Object.fromEntries(
    noticeChannels.map(({ key }) => [
      key,
      { enabled: key === 'in_app' || key === 'email', target: '' },
    ]),
  ),
  events: Object.fromEntries(
    noticeEvents.map(({ key }) => [
      key,
      { in_app: true, email: key === 'invoice.overdue' || key === 'approval.requested' },
    ]),
  ),
  quiet_hours: { enabled: false, start: '21:00', end: '07:00' },
  digest: { enabled: false, frequency: 'weekly', day_of_week: 1, hour: 8 },
  escalations: [],
})

/** The stored settings, completed with the defaults. */
export function readNotificationSettings(stored: unknown): NotificationSettings {
  const base = defaultNotificationSettings()
  const from = readObject(stored)
  const over = <Value extends object>(value: Value, own: unknown): Value =>
    isObject(own) ? { ...value, ...own } : value
  return {
    channels: over(base.channels, from.channels),
    events: over(base.events, from.events),
    quiet_hours: over(base.quiet_hours, from.quiet_hours),
    digest: over(base.digest, from.digest),
    escalations: Array.isArray(from.escalations) ? from.escalations : [],
  }
}

/** The first thing that is wrong with the settings as typed, or nothing. */
export function notificationMistake({
  channels,
  quiet_hours: quiet,
}: NotificationSettings): string | undefined {
  for (const { key, label, target } of noticeChannels) {
    const { enabled = false, target: address = '' } = channels[key] ?? {}
    if (!target || !enabled || !address) continue
    if (key === 'email') {
      if (!isEmail(address)) return `Invalid email for ${label}`
    } else if (!/^https?:\/\//i.test(address)) {
      return `${label} target must be a valid URL`
    }
  }
  if (quiet.enabled && ![quiet.start, quiet.end].every((time) => /^\d{2}:\d{2}$/.test(time))) {
    return 'Quiet hours must be HH:MM'
  }
}

const minutesOf = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))

/** When a notice may go out that comes in the quiet hours; nothing when it may go now. */
export function quietUntil(
  now: Date,
  { enabled, start, end }: NotificationSettings['quiet_hours'],
  timeZone: string,
): Date | undefined {
  if (!enabled) return
  const clock = new Intl.DateTimeFormat('en-GB', { timeZone, hour: '2-digit', minute: '2-digit' })
  const day = 24 * 60
  const sinceStart = (minutesOf(clock.format(now)) - minutesOf(start) + day) % day
  const length = (minutesOf(end) - minutesOf(start) + day) % day
  if (sinceStart < length) return new Date(now.getTime() + (length - sinceStart) * 60_000)
}

/** When the next digest goes out, by the company's clock. */
export function nextDigest(
  now: Date,
  { frequency, day_of_week, hour }: NotificationSettings['digest'],
  timeZone: string,
): Date {
  const clock = new Intl.DateTimeFormat('en-GB', {
    timeZone,
    weekday: 'short',
    hour: '2-digit',
    hourCycle: 'h23',
  })
  const wanted = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'][day_of_week]
  const hourLong = 3_600_000
  const first = Math.floor(now.getTime() / hourLong) * hourLong + hourLong
  for (let hours = 0; hours < 8 * 24; hours += 1) {
    const time = new Date(first + hours * hourLong)
    const parts = clock.formatToParts(time)
    const part = (type: string) => parts.find((each) => each.type === type)?.value
    if (Number(part('hour')) !== hour) continue
    if (frequency === 'daily' || part('weekday') === wanted) return time
  }
  // An hour or a day that no clock shows.
  return new Date(first + 24 * hourLong)
}
