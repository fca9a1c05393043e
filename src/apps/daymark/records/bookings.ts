/*
 * Reads bookings, changes them and unpacks the JSON stored with them. A BookingWish says which
 * ones are wanted, and `wished` turns it into a function from a range of rows to a query. The
 * paged list, the full read, the palette search and the calendar all go through it, so they filter
 * and sort by the same rules. Changes go through `write` and name `bookings` as changed, the table
 * that the queries for bookings name as their source.
 */
import { infiniteQueryOptions, useInfiniteQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { addDays, type Day } from '#lib/day.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { containingInGroup } from '#lib/searchPattern.ts'

/**
 * The three columns left out here are not selected below either.
 */
type BookingRow = Omit<Row<'bookings'>, 'token' | 'request_id' | 'was_confirmed'>
export interface Booking extends BookingRow {
  meeting_type: { title: string; duration_minutes: number; color: string } | null
}

/**
 * Goes together with the Booking type: the rows are cast to it, so a field that is missing here
 * would be undefined at run time without a type error.
 */
const columns =
  'id, workspace_id, meeting_type_id, title, host_user_id, host_ids, starts_at, ends_at, buffer_before_minutes, buffer_after_minutes, status, series_id, guest_name, guest_email, guest_timezone, guest_notes, answers, additional_attendees, location_type, location, meeting_url, cancellation_reason, reschedule_count, sequence, is_active, expires_at, created_at, updated_at, meeting_type:meeting_types(title, duration_minutes, color)'

export interface BookingWish {
  workspaceId: string | undefined
  /** Those that are still to come, those that are over, or all. */
  time: 'upcoming' | 'past' | 'all'
  search: string
  /**
   * An empty list sets no filter, here and in the two lists below; for upcoming bookings, however,
   * it still leaves out those cancelled, rejected or expired.
   */
  statuses: readonly string[]
  typeIds: readonly string[]
  emails: readonly string[]
  /** Moments, the second one left out. */
  from?: string
  until?: string
}

/**
 * Used for the range asked for and for telling the last page, which must agree.
 */
const pageSize = 100

function wished({
  workspaceId,
  time,
  search,
  statuses,
  typeIds,
  emails,
  from,
  until,
}: BookingWish) {
  // Both ends count, so 0 and 99 ask for a hundred rows.
  return (first: number, last: number) => {
    let query = supabase
      .from('bookings')
      .select(columns)
      .eq('workspace_id', workspaceId ?? '')
    // Taken anew for each range. The end is what is compared, so a meeting that is under way still
    // counts as upcoming.
    const now = new Date().toISOString()
    if (time === 'upcoming') query = query.gt('ends_at', now)
    if (time === 'past') query = query.lte('ends_at', now)
    // Chosen statuses go before the default: somebody who picks "cancelled" among the upcoming
    // ones does get them.
    if (statuses.length > 0) query = query.in('status', [...statuses])
    else if (time === 'upcoming') query = query.not('status', 'in', '(cancelled,rejected,expired)')
    if (typeIds.length > 0) query = query.in('meeting_type_id', [...typeIds])
    if (emails.length > 0) query = query.in('guest_email', [...emails])
    // Only the start is compared, so a booking that began before `from` is left out even if it
    // reaches past it.
    if (from) query = query.gte('starts_at', from)
    if (until) query = query.lt('starts_at', until)
    if (search.trim()) {
      // Commas and parentheses are syntax within `or`, hence a pattern made for groups. A match in
      // one of the three columns is enough.
      const text = containingInGroup(search.trim())
      query = query.or(
        ['guest_name', 'guest_email', 'title'].map((column) => `${column}.ilike.${text}`).join(),
      )
    }
    // Upcoming ones come soonest first, the others latest first. The id settles equal starts;
    // without it, rows could change places between two ranges and be read twice or not at all.
    return query
      .order('starts_at', { ascending: time === 'upcoming' })
      .order('id')
      .range(first, last)
  }
}

const pagesOf = (wish: BookingWish) =>
  infiniteQueryOptions({
    queryKey: ['bookings', wish],
    meta: { tables: ['bookings'] },
    enabled: Boolean(wish.workspaceId),
    initialPageParam: 0,
    // A page with fewer than 100 rows is the last. After two full pages the next begins at row
    // 200; if there are exactly 200, that one comes back empty and ends the list.
    getNextPageParam: (last: Booking[], all) =>
      last.length < pageSize ? undefined : all.length * pageSize,
    // Keeps the former rows on show while those for a changed wish are loading.
    placeholderData: (before) => before,
    queryFn: async ({ pageParam: first, signal }) =>
      (dataOf(await wished(wish)(first, first + pageSize - 1).abortSignal(signal)) ??
        []) as Booking[],
  })

/** The reader's own bookings, part by part: there may be a hundred thousand. */
export function useBookings(wish: BookingWish) {
  const query = useInfiniteQuery(pagesOf(wish))
  useLiveRows(['bookings'], 'workspace_id', wish.workspaceId)
  // Flattened only when the pages change, so the list keeps its identity through other renders. It
  // is undefined until there are pages.
  const data = useMemo(() => query.data?.pages.flat(), [query.data])
  return {
    query: { data, error: query.error, refetch: query.refetch },
    isFetching: query.isFetching,
    readOn: query.hasNextPage ? () => query.fetchNextPage() : undefined,
  }
}

/**
 * Reads all that fit, range after range, where `useBookings` stops at the pages asked for.
 */
export const readBookings = (wish: BookingWish) => readAll(wished(wish)) as Promise<Booking[]>

/** The latest that fit a text, for the palette. */
export const findBookings = async (workspaceId: string, search: string, signal: AbortSignal) =>
  dataOf(
    await wished({
      workspaceId,
      search,
      time: 'all',
      statuses: [],
      typeIds: [],
      emails: [],
    })(0, 7).abortSignal(signal),
  ) as Booking[]

/** How many guests are still expected from one day to another, by the reader's clock. */
export async function countBookings(from: Day, to: Day): Promise<number> {
  // Text without a zone is read as local time: two hours ahead of UTC, 10 May begins at 22:00 UTC
  // on 9 May. The last day counts in full, which is why the upper bound is the midnight after it.
  const at = (day: Day) => new Date(`${day}T00:00:00`).toISOString()
  // With `head` only the number comes back, no rows.
  const { count } = await supabase
    .from('bookings')
    .select('id', { count: 'exact', head: true })
    .in('status', ['pending', 'confirmed'])
    .gt('ends_at', new Date().toISOString())
    .gte('starts_at', at(from))
    .lt('starts_at', at(addDays(to, 1)))
  return count ?? 0
}

/** Those between two moments, for a calendar: the next one first. */
export const bookingsBetween = (workspaceId: string | undefined, from: string, until: string) =>
  tableQuery({
    key: ['bookings-between', workspaceId ?? null, from, until],
    tables: ['bookings'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const latestFirst = await readBookings({
        workspaceId,
        time: 'all',
        search: '',
        statuses: ['confirmed', 'pending', 'no_show'],
        typeIds: [],
        emails: [],
        from,
        until,
      })
      // Asking for `all` gives the latest first, so the order is turned round for the calendar.
      return latestFirst.toReversed()
    },
  })

export const bookingOf = (id: string | undefined) =>
  tableQuery({
    key: ['booking', id ?? null],
    tables: ['bookings'],
    enabled: Boolean(id),
    // An id that finds no row gives null, not an error.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('bookings')
          .select(columns)
          .eq('id', id ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      ) as Booking | null,
  })

/** What was recorded of a booking, as far as the reader may hear it. */
export const recordingsOf = (bookingId: string) =>
  tableQuery({
    key: ['booking-recordings', bookingId],
    tables: ['gatheron_recordings'],
    // At most twenty, the earliest first, with the id settling equal moments.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('gatheron_recordings')
          .select('id, title')
          .eq('booking_id', bookingId)
          .order('recorded_at')
          .order('id')
          .limit(20)
          .abortSignal(signal),
      ) ?? [],
  })

export interface BookingChoices {
  types: { id: string; title: string; color: string }[]
  emails: string[]
}

export const bookingChoices = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['booking-choices', workspaceId ?? null],
    tables: ['bookings', 'meeting_types'],
    enabled: Boolean(workspaceId),
    // The cast is not checked: what `booking_choices` returns must keep the shape of
    // BookingChoices.
    read: async () =>
      (await callDatabase('booking_choices', {
        p_workspace_id: workspaceId ?? '',
      })) as unknown as BookingChoices,
  })

export type Settled = 'confirmed' | 'rejected' | 'cancelled' | 'no_show'

/**
 * Being a full Record, it makes the compiler ask for a word whenever a status is added to
 * `Settled`.
 */
const settledWords: Record<Settled, string> = {
  confirmed: 'confirmed',
  rejected: 'declined',
  cancelled: 'cancelled',
  no_show: 'marked as no-show',
}

/** Answers requests, cancels, or says that nobody came. */
export const settleBookings = (ids: readonly string[], status: Settled, reason?: string) =>
  write({
    run: async () => {
      let count = 0
      // So many letters are planned at once, and somebody may have chosen thousands.
      for (let from = 0; from < ids.length; from += 200) {
        // Goes through the ids in turns of 200, one after another: 450 of them make calls with
        // 200, 200 and 50. The counts add up to the number that the message tells.
        count += await callDatabase('settle_bookings', {
          p_ids: ids.slice(from, from + 200),
          p_status: status,
          ...(reason && { p_reason: reason }),
        })
      }
      // Nothing was changed, so this must not pass for success. An empty list of ids ends here
      // too, as the loop never runs.
      if (count === 0) throw new Error('This has changed meanwhile. Look at it again.')
      return count
    },
    changes: ['bookings'],
    // A count of 1 reads "Booking confirmed", a count of 3 "3 bookings confirmed".
    success: (count) => `${count === 1 ? 'Booking' : `${count} bookings`} ${settledWords[status]}`,
  })

export const moveBooking = (bookingId: string, startsAt: string) =>
  write({
    // Only the new start is sent; working out the end is left to `daymark-move`.
    run: () => callFunction('daymark-move', { bookingId, startsAt }),
    changes: ['bookings'],
    success: 'Booking moved',
    failure: false,
  })

export interface Guest {
  name?: string
  email: string
}

export const attendeesOf = ({
  additional_attendees,
}: Pick<Booking, 'additional_attendees'>): Guest[] =>
  readList(additional_attendees).map((guest) => {
    // The column holds free-form JSON, so each field is checked. The name is left out altogether
    // if it is empty or not text, while a guest without a readable email still stays in the list.
    const { name, email } = readObject(guest)
    return { email: readText(email, ''), ...(typeof name === 'string' && name && { name }) }
  })

export const answersOf = ({ answers }: Pick<Booking, 'answers'>) =>
  readList(answers).map((each) => {
    // Every entry stays, in its order, even if one of its fields cannot be read as text;
    // `question_id` goes on as `id`.
    const { question_id, label, answer } = readObject(each)
    return {
      id: readText(question_id, ''),
      label: readText(label, ''),
      answer: readText(answer, ''),
    }
  })
