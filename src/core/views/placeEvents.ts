import type { Day } from '#lib/day.ts'
import { readLocalDay } from '#lib/formula/values.ts'

export interface TimedEvent {
  id: string
  /** Minutes since midnight, by the clock on the wall. */
  minute: number
  /** How long it takes, where that is known. */
  minutes?: number
}

/** Where a date lies in its day; nothing where it can't be read. A day without a time begins at midnight. */
export function timeOfDay(cell: unknown): { day: Day; minute: number } | undefined {
  const text = cell instanceof Date && !Number.isNaN(cell.getTime()) ? cell.toISOString() : cell
  const day = readLocalDay(text)
  if (!day) return undefined
  if (typeof text !== 'string' || text.length <= 10) return { day, minute: 0 }
  const moment = new Date(text)
  return { day, minute: moment.getHours() * 60 + moment.getMinutes() }
}

/** Puts events side by side where one would cover another. Each takes up at least so many minutes. */
export function placeEvents<Event extends TimedEvent>(
  events: readonly Event[],
  length: number,
): { placed: (Event & { lane: number })[]; laneCount: number } {
  /** When each lane is free again. */
  const lanes: number[] = []
  const placed = [...events]
    .sort((one, other) => one.minute - other.minute)
    .map((event) => {
      const free = lanes.findIndex((until) => until <= event.minute)
      const lane = free < 0 ? lanes.length : free
      lanes[lane] = event.minute + Math.max(length, event.minutes ?? 0)
      return { ...event, lane }
    })
  return { placed, laneCount: lanes.length }
}
