/*
 * Gives React hooks for a person's booking page branding and notification preferences, and finds
 * their connected calendars. Both settings hooks are built by one factory, which reads the
 * person's row, fills gaps with usual values and offers a save that upserts only what changed.
 * Connections are ordinary records, searched by provider. The hooks take the user from useDaymark,
 * so callers don't pass an id.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useDaymark } from '../parts/useDaymark.ts'

/** One row for each person, which is there once they have saved something. */
function ownRow<Values extends object>({
  table,
  key,
  usual,
  success,
  failure,
}: {
  table: 'booking_page_branding' | 'daymark_notification_preferences'
  key: string
  /**
   * Its keys also decide what is read: a column that isn't named here never reaches values.
   */
  usual: Values
  success: string
  failure: string
}) {
  // The library can't type a table that is chosen here.
  const rows = () => (supabase as unknown as SupabaseClient).from(table)
  const query = (userId: string | undefined) =>
    tableQuery({
      key: [key, userId ?? null],
      tables: [table],
      enabled: Boolean(userId),
      // Without a row the result consists of the usual values alone, so a page can show them
      // before anything was saved.
      read: async (signal): Promise<Values> => {
        const found = dataOf(
          await rows()
            .select()
            .eq('user_id', userId ?? '')
            .abortSignal(signal)
            .maybeSingle(),
        ) as Record<string, unknown> | null
        // A missing or null column takes the usual value, while false, 0 and an empty text count
        // as saved. For reminder_hours, a stored 0 stays 0 and null becomes 24.
        const filled = Object.entries(usual).map(([name, value]) => [name, found?.[name] ?? value])
        return Object.fromEntries(filled) as Values
      },
    })
  // What comes back is a hook, so build it once at module level and call it under the rules of
  // hooks.
  return () => {
    const { userId } = useDaymark()
    const stored = useQuery(query(userId))
    // values can be used at once: it holds the usual ones while the row is loading or when loading
    // failed. Use query to tell these cases apart.
    return {
      query: stored,
      values: stored.data ?? usual,
      save: (change: Partial<Values>) =>
        write({
          run: async () => {
            // Thrown inside run, so a missing user reaches write as a failed run, just as a
            // database error does.
            if (!userId) throw new Error('Not authenticated')
            // user_id comes last so that nothing in change can replace it; the upsert uses it to
            // find the row.
            const row = { ...change, user_id: userId }
            return dataOf(await rows().upsert(row, { onConflict: 'user_id' }).select('id').single())
          },
          changes: [table],
          success,
          failure,
        }),
    }
  }
}

export interface BookingBranding {
  logo_url: string | null
  primary_color: string
  accent_color: string
  text_color: string
  custom_welcome_text: string
  footer_text: string
  hide_powered_by: boolean
}

export const useBookingBranding = ownRow<BookingBranding>({
  table: 'booking_page_branding',
  key: 'booking-branding',
  usual: {
    logo_url: null,
    primary_color: '#4f46e5',
    accent_color: '#6366f1',
    text_color: '#111827',
    custom_welcome_text: '',
    footer_text: '',
    hide_powered_by: false,
  },
  success: 'Branding settings saved',
  failure: 'Failed to save branding',
})

export type NotificationPreferences = Omit<
  Row<'daymark_notification_preferences'>,
  'id' | 'user_id' | 'created_at' | 'updated_at'
>

export const useDaymarkNotificationPreferences = ownRow<NotificationPreferences>({
  table: 'daymark_notification_preferences',
  key: 'daymark-notification-preferences',
  usual: {
    email_confirmation: true,
    email_cancellation: true,
    email_reschedule: true,
    email_reminder: true,
    email_followup: false,
    reminder_hours: 24,
    followup_delay_hours: 24,
    followup_message: '',
    notify_as_host: true,
    notify_as_guest: true,
  },
  success: 'Notification preferences saved',
  failure: 'Failed to save preferences',
})

export type Connection = Row<'daymark_connections'>

/**
 * Has only a message for removal, as no wording for adding or updating is given here.
 */
export const connections = defineRecords({
  table: 'daymark_connections',
  key: 'daymark-connections',
  scope: 'user_id',
  order: [['created_at', 'asc']],
  messages: { removed: 'Disconnected' },
})

/** Whether a calendar elsewhere is connected, and its record. */
export function useCalendarIntegration(provider: 'google' | 'microsoft') {
  const { userId } = useDaymark()
  const { rows } = connections.useList(userId)
  // A connection to the provider without a calendar is passed over. If several match, the first in
  // the list is taken, which is sorted with the oldest first.
  const integration = rows.find((each) => each.provider === provider && each.has_calendar)
  return { isConnected: integration !== undefined, integration }
}
