import { setTimeout as pause } from 'node:timers/promises'
import {
  type BookableType,
  buffersOf,
  type FreeStart,
  freeStarts,
  type HostState,
} from '#lib/booking/freeTimes.ts'
import type { GuestType } from '#lib/booking/guestPage.ts'
import { readObject } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { askCalendars } from './busyTimes.ts'

export interface TypeToBook extends BookableType {
  workspace_id: string
  created_by: string
  title: string
  duration_minutes: number
  available_durations: number[] | null
  location_type: string
  location_details: string
  requires_confirmation: boolean
  show_remaining_spots: boolean
  is_active: boolean
  hosts: string[]
  for_guests: GuestType
}

export async function readType(host: FunctionHost, id: string): Promise<TypeToBook> {
  const type = dataOf(await asService(host).rpc('meeting_type_to_book', { p_id: id }))
  if (!type) throw new Refusal(404, 'not_found', 'This event type is gone.')
  return type as unknown as TypeToBook
}

/** Whether a meeting of this event type can take so long. */
export const takes = (type: TypeToBook, minutes: number): boolean =>
  minutes === type.duration_minutes || Boolean(type.available_durations?.includes(minutes))

interface Stretch {
  from: number
  until: number
  minutes: number
  /**
   * A booking that moves, and doesn't stand in its own way. It keeps its hosts. Notice and the last day are there for guests:
   * a host may agree with theirs on an earlier hour of the same day.
   */
  moved?: { id: string; hosts: string[]; isByGuest: boolean }
  step?: number
}

/** When an event type is free, with what this was worked out from. */
export async function readFree(
  host: FunctionHost,
  type: TypeToBook,
  { from, until, minutes, moved, step }: Stretch,
): Promise<{ starts: FreeStart[]; states: Record<string, HostState> }> {
  const hosts = moved?.hosts ?? type.hosts
  const states = dataOf(
    await asService(host).rpc('booking_state', {
      p_hosts: hosts,
      p_meeting_type_id: type.id,
      p_from: new Date(from).toISOString(),
      p_until: new Date(until).toISOString(),
      ...(moved && { p_without: moved.id }),
    }),
  ) as unknown as Record<string, HostState>
  const starts = freeStarts(
    {
      ...type,
      ...(moved && { scheduling_mode: 'collective' }),
      ...(moved?.isByGuest === false && { min_notice_hours: 0, max_days_ahead: 0 }),
    },
    hosts.map((id) => ({ id, state: states[id] })),
    { from, until, minutes, now: Date.now(), ...(step && { step }) },
  )
  return { starts, states }
}

/** Each lost race is somebody's booking, and after so many the hour is gone or the calendar in uproar. */
const mostTries = 60

/**
 * Takes an hour: works out whether it is free and writes what `write` does, as long as nothing about its hosts has changed
 * in between. Else it begins anew.
 */
export async function takeTime<Row>(
  host: FunctionHost,
  type: TypeToBook,
  { start, ...wish }: Omit<Stretch, 'from' | 'until'> & { start: number },
  write: (taken: {
    hosts: string[]
    versions: Record<string, number>
    buffers: { before: number; after: number }
  }) => PromiseLike<{ data: Row; error: null } | { data: null; error: object }>,
): Promise<Row> {
  await askCalendars(host, wish.moved?.hosts ?? type.hosts)
  // Guests choose among the times that are offered; a host may agree with theirs on any.
  const step = wish.moved?.isByGuest === false ? 5 : undefined
  for (let tries = 1; ; tries += 1) {
    const stretch = { ...wish, from: start, until: start + 1, step }
    const { starts, states } = await readFree(host, type, stretch)
    const free = starts.find((each) => each.start === start)
    if (!free) {
      throw new Refusal(409, 'taken', 'This time is no longer free. Please choose another one.')
    }
    const hosts =
      type.scheduling_mode === 'collective' || wish.moved ? free.hosts : free.hosts.slice(0, 1)
    const versions = Object.fromEntries(hosts.map((id) => [id, states[id]!.version]))
    // Of those who come together, each needs their own.
    const buffers = hosts.map((id) => buffersOf(type, states[id]!))
    const { data, error } = await write({
      hosts,
      versions,
      buffers: {
        before: Math.max(...buffers.map(({ before }) => before)),
        after: Math.max(...buffers.map(({ after }) => after)),
      },
    })
    if (!error) return data
    const isOvertaken = readObject(error).details === 'changed'
    if (!isOvertaken || tries >= mostTries) throw databaseRefusal(error)
    await pause(Math.random() * Math.min(tries * 5, 50))
  }
}
