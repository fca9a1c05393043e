/** "in 12 days", "today", "3 days ago". */
export function daysInWords(days: number | null): string {
  if (days === null) return ''
  if (days === 0) return 'today'
  // For -1 this gives "1 day", which the next line turns into "1 day ago".
  const count = `${Math.abs(days)} ${Math.abs(days) === 1 ? 'day' : 'days'}`
  return days > 0 ? `in ${count}` : `${count} ago`
}
