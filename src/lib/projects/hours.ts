import { roundTo } from '../number.ts'

/**
 * Hours as people type them: "1.5", "1,5", "1:30", "1h 30m", "90m". Nothing where that is no time.
 * To the hundredth of an hour, as they are kept.
 */
export function readHours(text: string): number | undefined {
  const typed = text.trim().toLowerCase()
  const clock = /^(\d{1,3}):([0-5]\d)$/.exec(typed)
  if (clock) return roundTo(Number(clock[1]) + Number(clock[2]) / 60, 2)
  const units = /^(?:(\d+(?:[.,]\d+)?)\s*h)?\s*(?:(\d+)\s*m(?:in)?)?$/.exec(typed)
  if (typed && units) {
    return roundTo(Number((units[1] ?? '0').replace(',', '.')) + Number(units[2] ?? 0) / 60, 2)
  }
  return /^\d*[.,]?\d+$|^\d+[.,]$/.test(typed)
    ? roundTo(Number(typed.replace(',', '.')), 2)
    : undefined
}

/** "1:30", as a timer shows it, or with its seconds "1:30:05". */
export function writeClock(seconds: number, withSeconds = false): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const minutes = Math.floor(seconds / 60)
  const clock = `${Math.floor(minutes / 60)}:${two(minutes % 60)}`
  return withSeconds ? `${clock}:${two(Math.floor(seconds) % 60)}` : clock
}
