export type SnoozePreset = 'laterToday' | 'tomorrow' | 'thisWeekend' | 'nextWeek'

const at = (now: Date, days: number, hour: number) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, hour)

/** The days until a weekday comes, Sunday being 0: never today. */
const daysUntil = (now: Date, weekday: number) => ((weekday - now.getDay() + 6) % 7) + 1

/** When a thread can come back with one press. In the evening, "later today" is over. */
export function snoozePresets(now: Date): { id: SnoozePreset; time: Date }[] {
  const later = at(now, 0, Math.min(now.getHours() + 3, 18))
  return [
    ...(later > now ? [{ id: 'laterToday' as const, time: later }] : []),
    { id: 'tomorrow', time: at(now, 1, 9) },
    { id: 'thisWeekend', time: at(now, daysUntil(now, 6), 9) },
    { id: 'nextWeek', time: at(now, daysUntil(now, 1), 9) },
  ]
}

export type SendPreset = 'tomorrowMorning' | 'tomorrowAfternoon' | 'mondayMorning'

/** When a letter can leave later with one press. */
export const sendPresets = (now: Date): { id: SendPreset; time: Date }[] => [
  { id: 'tomorrowMorning', time: at(now, 1, 8) },
  { id: 'tomorrowAfternoon', time: at(now, 1, 13) },
  { id: 'mondayMorning', time: at(now, daysUntil(now, 1), 8) },
]
