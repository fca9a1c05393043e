/**
 * Writes moments as text in the reader's time zone, either short or with the year. Both formatters
 * are built once and used again by each call, since building one costs far more than using it.
 */
const short = new Intl.DateTimeFormat('en', {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})
const whole = new Intl.DateTimeFormat('en', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})

/** "Jan 4, 9:00 AM", by the reader's own clock. */
export const writeMoment = (moment: string | Date): string => short.format(new Date(moment))

/** "Jan 4, 2027 at 9:00 AM" */
export const writeWholeMoment = (moment: string | Date): string => {
  const parts = whole.formatToParts(new Date(moment))
  const at = parts.findIndex(({ type }) => type === 'hour')
  const text = (some: typeof parts) => some.map(({ value }) => value).join('')
  // 'Jan 4, 2027, 9:00 AM' has its hour at index 6: parts 0 to 4 give the date, the separator at 5
  // is left out for ' at ', and the rest is the time.
  return `${text(parts.slice(0, at - 1))} at ${text(parts.slice(at))}`
}
