import type { AvailabilitySlot } from '#lib/booking/freeTimes.ts'

/** The hours that the editor shows, and how finely it moves them. In minutes since midnight. */
export const dayWindow = { start: 6 * 60, end: 22 * 60, step: 15, shortest: 15 }

export const minutesOf = (time: string): number => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  return hours * 60 + minutes
}

export const timeOf = (minutes: number): string =>
  `${String(Math.floor(minutes / 60)).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}`

/** Where a time stands between the first and the last hour that are shown, in percent. */
export function shareOf(time: string): number {
  const at = (minutesOf(time) - dayWindow.start) / (dayWindow.end - dayWindow.start)
  return Math.max(0, Math.min(1, at)) * 100
}

/** Hours in order, those that touch as one: else their times would be offered twice. */
export function mergeSlots(slots: readonly AvailabilitySlot[]): AvailabilitySlot[] {
  const merged: AvailabilitySlot[] = []
  for (const slot of slots.toSorted((a, b) => a.start.localeCompare(b.start))) {
    const last = merged.at(-1)
    if (last && slot.start <= last.end) {
      if (slot.end > last.end) last.end = slot.end
    } else merged.push({ ...slot })
  }
  return merged
}

/** An hour more, where somebody pressed. Nothing where there are hours already. */
export function addSlot(
  slots: readonly AvailabilitySlot[],
  minute: number,
): AvailabilitySlot[] | undefined {
  const start = Math.floor(minute / dayWindow.step) * dayWindow.step
  const isTaken = slots.some(
    (slot) => minutesOf(slot.start) <= start && start < minutesOf(slot.end),
  )
  if (isTaken || start >= dayWindow.end) return undefined
  return [...slots, { start: timeOf(start), end: timeOf(Math.min(start + 60, dayWindow.end)) }]
}

export type SlotPart = 'whole' | 'start' | 'end'

/** Hours that are dragged by so many minutes, or pulled at one end. */
export function dragSlot(
  slot: AvailabilitySlot,
  part: SlotPart,
  minutes: number,
): AvailabilitySlot {
  const { start: first, end: last, step, shortest } = dayWindow
  const by = Math.round(minutes / step) * step
  const [start, end] = [minutesOf(slot.start), minutesOf(slot.end)]
  const between = (value: number, least: number, most: number) =>
    Math.max(Math.min(value, most), least)
  if (part === 'start')
    return { ...slot, start: timeOf(between(start + by, first, end - shortest)) }
  if (part === 'end') return { ...slot, end: timeOf(between(end + by, start + shortest, last)) }
  // Longer than what is shown, it can only be pulled.
  if (end - start > last - first) return slot
  const moved = between(start + by, first, last - (end - start))
  return { start: timeOf(moved), end: timeOf(moved + end - start) }
}
