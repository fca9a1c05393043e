import { clocksAgree } from '../zone.ts'

/** "Tuesday 12 January 2027, 14:00 – 14:30 (Europe/Berlin)": a month by its name can't be read as another one. */
export function writeMeetingTime(
  startsAt: string,
  endsAt: string,
  zone: string,
  inWords = (moment: string, options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat('en-GB', options).format(new Date(moment)),
): string {
  const write = (moment: string, options: Intl.DateTimeFormatOptions) =>
    inWords(moment, { timeZone: zone, ...options })
  const time = { hour: 'numeric', minute: '2-digit' } as const
  const day = write(startsAt, { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' })
  return `${day}, ${write(startsAt, time)} – ${write(endsAt, time)} (${zone.replaceAll('_', ' ')})`
}

/** Whether an event type is offered to guests in a time zone. Without any named, it is everywhere. */
export const isOfferedIn = (zone: string, allowed: readonly string[] | null): boolean =>
  !allowed?.length || allowed.some((each) => clocksAgree(each, zone))

export const isZone = (zone: string): boolean => {
  try {
    new Intl.DateTimeFormat('en', { timeZone: zone })
    return true
  } catch {
    return false
  }
}
