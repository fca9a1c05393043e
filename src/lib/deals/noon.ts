import type { Day } from '../day.ts'
import { momentIn, startOfDayIn } from '../zone.ts'

const noons = new Map<string, string>()

/** Remembered, since the rows of a file share their days, and time zones are slow to ask. */
function noonIn(zone: string, day: Day): string {
  const key = `${day} ${zone}`
  let noon = noons.get(key)
  if (!noon) {
    noon = new Date(startOfDayIn(zone, day) + 12 * 3_600_000).toISOString()
    noons.set(key, noon)
  }
  return noon
}

/** Of what a file says: a day counts at its noon, a time on the clocks of that zone. */
export function momentOf(zone: string, written: string): string {
  if (written.length === 10) return noonIn(zone, written)
  const [day = '', time = ''] = written.split('T')
  return time.endsWith('Z') ? written : new Date(momentIn(zone, day, time)).toISOString()
}

/** Of something that is over: at today's noon, it may still lie ahead. */
export const pastNoonIn = (zone: string, day: Day): string =>
  [noonIn(zone, day), new Date().toISOString()].sort()[0]!
