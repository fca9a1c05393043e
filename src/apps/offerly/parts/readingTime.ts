/** "45 s", "12 min" or "3 h 20 min". */
export function readingTime(seconds: number): string {
  if (seconds < 60) return `${seconds} s`
  // Rounded before hours are split off, so 3599 seconds become 60 minutes and read "1 h", not "60
  // min".
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${minutes} min`
  const rest = minutes % 60
  return `${Math.floor(minutes / 60)} h${rest ? ` ${rest} min` : ''}`
}
