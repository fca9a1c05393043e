/*
 * Lists the events that people can hear of, and reads and saves what each person chose for them,
 * in the app and by email. The query returns its rows sorted by event_type and not in the order of
 * the list, so a caller has to match the two by key. An event without a saved row is simply
 * missing from the answer. A save names the same table that the query does, which is what ties
 * them together.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type NotificationPreference = Omit<Row<'patternly_notification_preferences'>, 'user_id'>

/** What people can hear of, in the order in which they choose. */
export const notificationEvents = [
  {
    key: 'review_requested',
    label: 'I am asked to review',
    description: 'A colleague wants a template approved.',
  },
  {
    key: 'review_decided',
    label: 'My template was reviewed',
    description: 'It was approved or rejected, or needs changes.',
  },
  {
    key: 'commented',
    label: 'Comments',
    description: 'On your templates, in answer to you, or with your name.',
  },
  {
    key: 'list_finished',
    label: 'A list is done',
    description: 'Its documents are ready, or some could not be made.',
  },
  {
    key: 'used',
    label: 'Somebody used my link',
    description: 'A visitor filled in a template.',
  },
  {
    key: 'published',
    label: 'The marketplace decided',
    description: 'Your template was published, or wasn’t.',
  },
  { key: 'sold', label: 'A template was sold', description: 'For admins of the workspace.' },
]

/**
 * The userId doesn't filter the rows. It gives each person a cache entry of their own and holds
 * the read back until somebody is known.
 */
export const notificationPreferences = (userId: string | undefined) =>
  tableQuery<NotificationPreference[]>({
    key: ['ptn-notification-prefs', userId ?? null],
    tables: ['patternly_notification_preferences'],
    enabled: Boolean(userId),
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_notification_preferences')
          .select('event_type, in_app, email')
          .order('event_type'),
      ) ?? [],
  })

export const savePreference = (preference: NotificationPreference) =>
  write({
    run: async () => {
      const { error } = await supabase.from('patternly_notification_preferences').upsert(preference)
      // The client returns an error instead of throwing it, so it has to be thrown here for the
      // save to count as failed.
      if (error) throw error
    },
    changes: ['patternly_notification_preferences'],
    failure: 'Failed to save preference',
  })
