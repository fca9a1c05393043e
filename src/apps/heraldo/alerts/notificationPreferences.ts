/*
 * Works out which notification settings hold for an event and saves changes to them. preferenceFor
 * merges a stored row with the defaults of the event; setEventPreferences uses the same merge to
 * build complete rows, lays the new choice on top and upserts them.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { notificationEvents } from '#lib/marketing/noticeEvents.ts'

export type NotificationPreference = Row<'heraldo_notification_preferences'>
export type NoticeChannel = 'email_enabled' | 'in_app_enabled' | 'webhook_enabled'

export const noticeChannels: { key: NoticeChannel; label: string }[] = [
  { key: 'email_enabled', label: 'Email' },
  { key: 'in_app_enabled', label: 'In-app' },
  { key: 'webhook_enabled', label: 'Webhook' },
]

/** One's own choices; nobody sees those of colleagues. */
export const notificationPreferences = defineRecords({
  table: 'heraldo_notification_preferences',
  key: 'heraldo-notification-preferences',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
})

/** What holds for an event: what was chosen, else what is usual. */
export function preferenceFor(
  event: (typeof notificationEvents)[number],
  stored: readonly NotificationPreference[],
) {
  // Matches on event_key alone, so stored must hold the rows of one person in one workspace. The
  // fallbacks below use ??, so a stored false wins over a default of true; only null or a missing
  // row gives way.
  const own = stored.find(({ event_key }) => event_key === event.key)
  return {
    email_enabled: own?.email_enabled ?? event.usual.email,
    in_app_enabled: own?.in_app_enabled ?? event.usual.in_app,
    webhook_enabled: own?.webhook_enabled ?? false,
    is_muted: own?.is_muted ?? false,
    digest_frequency: own?.digest_frequency ?? 'instant',
    threshold_value: own?.threshold_value ?? null,
  }
}

type Choice = Partial<ReturnType<typeof preferenceFor>>

/** Writes down a choice for some events. What else was chosen for each stays, and what was usual is kept with it. */
export const setEventPreferences = (
  workspace_id: string,
  user_id: string,
  keys: readonly string[],
  choice: Choice,
  stored: readonly NotificationPreference[],
  success?: string,
) =>
  write({
    run: async () => {
      // The order of the spreads decides the result: the values in force come first and the choice
      // last. For an event without a row whose usual email is true, the choice { in_app_enabled:
      // false } writes email true, in-app false, webhook false and frequency instant. Keys that
      // belong to no known event are filtered out.
      const rows = notificationEvents
        .filter(({ key }) => keys.includes(key))
        .map((event) => ({
          workspace_id,
          user_id,
          event_key: event.key,
          category: event.category,
          ...preferenceFor(event, stored),
          ...choice,
        }))
      // The three conflict columns identify one person's row for one event, so a second choice
      // updates that row instead of adding another.
      const saved = supabase
        .from('heraldo_notification_preferences')
        .upsert(rows, { onConflict: 'workspace_id,user_id,event_key' })
      dataOf(await saved)
    },
    changes: ['heraldo_notification_preferences'],
    success,
  })
