/** "1:05:09", or "5:09" below an hour. */
export function writeLength(seconds: number): string {
  const whole = Math.floor(seconds)
  // 3909 seconds give 1, 65 % 60 = 5 and 9, hence "1:05:09"; 309 give 0, 5 and 9, hence "5:09".
  const [hours, minutes, rest] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  const tail = String(rest).padStart(2, '0')
  return hours > 0 ? `${hours}:${String(minutes).padStart(2, '0')}:${tail}` : `${minutes}:${tail}`
}
