/*
 * Reads and saves what decides when a person can be booked: calendars, absences, weekly hours and
 * the host's settings. Weekly hours are stored as a row per weekday, either for one calendar or,
 * with a null calendar, for the others. Saving goes through a database function that also receives
 * the device's time zone, and it marks both hours and settings as changed. The settings can be
 * saved on their own too.
 */
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { AvailabilitySlot } from '#lib/booking/freeTimes.ts'

export type UserCalendar = Row<'user_calendars'>
export type OutOfOfficeEntry = Row<'daymark_out_of_office'>

export const calendars = defineRecords({
  table: 'user_calendars',
  key: 'user-calendars',
  scope: 'user_id',
  order: [
    ['is_default', 'desc'],
    ['name', 'asc'],
  ],
  alsoChanges: ['daymark_hours'],
  messages: { added: 'Calendar created', updated: 'Calendar updated', removed: 'Calendar deleted' },
})

export const absences = defineRecords({
  table: 'daymark_out_of_office',
  key: 'daymark-out-of-office',
  scope: 'user_id',
  order: [['start_date', 'asc']],
  messages: { added: 'Out-of-office added', removed: 'Out-of-office removed' },
})

/** By weekday, 0 is Sunday. */
export type WeekHours = Partial<Record<number, AvailabilitySlot[]>>

/** The hours of a calendar, or those that hold for all others; undefined before they were saved. */
export const hoursOf = (userId: string | undefined, calendarId: string | null) =>
  tableQuery({
    key: ['daymark-hours', userId ?? null, calendarId],
    tables: ['daymark_hours'],
    enabled: Boolean(userId),
    // The stored rows become an object keyed by weekday: a row with weekday 1 and slots A gives {
    // 1: A }. Weekdays without a row have no key, so readers must expect gaps.
    read: async (signal): Promise<WeekHours | null> => {
      const all = supabase
        .from('daymark_hours')
        .select('weekday, slots')
        .eq('user_id', userId ?? '')
      // In SQL nothing equals NULL, so the rows without a calendar have to be asked for with is,
      // not eq.
      const own = calendarId ? all.eq('calendar_id', calendarId) : all.is('calendar_id', null)
      const rows = dataOf(await own.abortSignal(signal)) ?? []
      // null means that nothing was saved for this choice, which differs from saved days with
      // empty slots. It can't be undefined, since the query library doesn't accept that as data.
      if (rows.length === 0) return null
      return Object.fromEntries(
        rows.map(({ weekday, slots }) => [weekday, slots as unknown as AvailabilitySlot[]]),
      )
    },
  })

export const deviceZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone

/** Saves the hours of some weekdays. Whoever does so for the first time can be booked from then on. */
export const saveHours = (days: WeekHours, calendarId: string | null) =>
  write({
    // Without a calendar, p_calendar_id is left out altogether: spreading null adds no key.
    run: () =>
      callDatabase('save_booking_hours', {
        p_days: days as never,
        p_zone: deviceZone(),
        ...(calendarId && { p_calendar_id: calendarId }),
      }),
    changes: ['daymark_hours', 'daymark_settings'],
    untilShown: true,
    failure: 'Your hours were not saved',
  })

export type HostSettings = Row<'daymark_settings'>

export const hostSettings = (userId: string | undefined) =>
  tableQuery({
    key: ['daymark-settings', userId ?? null],
    tables: ['daymark_settings'],
    enabled: Boolean(userId),
    // maybeSingle gives null instead of an error for somebody who has no settings row yet.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('daymark_settings')
          .select()
          .eq('user_id', userId ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      ) ?? null,
  })

export const saveHostSettings = (
  userId: string,
  change: Partial<Pick<HostSettings, 'timezone' | 'step_minutes'>>,
) =>
  write({
    // The first save inserts the row, later ones update it by user_id and touch just the columns
    // in change. user_id stands after the spread, so change can't put another person's id in its
    // place.
    run: async () =>
      dataOf(
        await supabase
          .from('daymark_settings')
          .upsert({ ...change, user_id: userId }, { onConflict: 'user_id' })
          .select('user_id')
          .single(),
      ),
    changes: ['daymark_settings'],
    success: 'Settings saved',
  })
