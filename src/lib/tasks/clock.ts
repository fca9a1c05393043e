const hourHeight = 64
const firstHour = 9

const partsOf = (time: string): [hour: number, minutes: number] => {
  const [hour, minutes] = time.split(':')
  return [Number(hour), Number(minutes || 0)]
}

/** "13:05" as "1:05 PM". */
export function formatClockTime(time: string): string {
  const [hour, minutes] = partsOf(time)
  const shown = hour > 12 ? hour - 12 : hour === 0 ? 12 : hour
  return `${shown}:${String(minutes).padStart(2, '0')} ${hour >= 12 ? 'PM' : 'AM'}`
}

/** Where an entry begins below the row of 9 AM, in pixels. */
export function scheduleTop(start: string): number {
  const [hour, minutes] = partsOf(start)
  return (((hour - firstHour) * 60 + minutes) * hourHeight) / 60
}

export function scheduleHeight(start: string, end: string): number {
  const minutes = (scheduleTop(end) - scheduleTop(start)) * (60 / hourHeight)
  return Math.max(28, (minutes * hourHeight) / 60)
}

/** Seconds as "05:09", or "1:05:09" from an hour on. */
export function formatElapsed(seconds: number): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const hours = Math.floor(seconds / 3600)
  const rest = `${two(Math.floor((seconds % 3600) / 60))}:${two(seconds % 60)}`
  return hours ? `${hours}:${rest}` : rest
}

/** What people write for a length of time: "90", "1:30", "1h 30m" or "1.5h". Nothing where it can't be read. */
export function readMinutes(text: string): number | undefined {
  const words = text.trim().toLowerCase().replace(',', '.')
  if (/^\d+$/.test(words)) return Number(words)
  const [, hour, minutes] = /^(\d+):([0-5]\d)$/.exec(words) ?? []
  if (hour) return Number(hour) * 60 + Number(minutes)
  const parts = /^(?:(\d+(?:\.\d+)?)\s*h(?:ours?)?)?\s*(?:(\d+)\s*m(?:in(?:utes?)?)?)?$/.exec(words)
  if (!words || !parts) return undefined
  return Math.round(Number(parts[1] ?? 0) * 60 + Number(parts[2] ?? 0))
}

/** Minutes as "1h 30m". */
export const formatMinutes = (minutes: number): string =>
  [Math.floor(minutes / 60) && `${Math.floor(minutes / 60)}h`, minutes % 60 && `${minutes % 60}m`]
    .filter(Boolean)
    .join(' ') || '0m'
