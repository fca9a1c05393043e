/*
 * Holds what the mail panel knows about mail: the events that can be switched, the letters, the
 * look of each status, and the two queries on delivery. The lists are fixed here, while counts and
 * log come from the database. settingRules also reads mailEvents to build the proposal for the
 * mail settings, so a change there reaches beyond the panel.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

/**
 * The id is what gets stored in notifEvents, so renaming one cuts it off from the choices already
 * saved. isOn holds wherever no choice is stored. Leaving out isSent counts as not sent.
 */
interface MailEvent {
  id: string
  label: string
  description: string
  isOn: boolean
  /** Whether the system sends such letters by now. */
  isSent?: boolean
}

export const mailEvents: MailEvent[] = [
  {
    id: 'page_shared',
    label: 'Page shared',
    description: 'When a page is shared with a user',
    isOn: true,
  },
  {
    id: 'meeting_reminder',
    label: 'Meeting reminder',
    description: 'Before a scheduled meeting',
    isOn: true,
  },
  {
    id: 'booking_confirmed',
    label: 'Booking confirmed',
    description: 'When a booking is confirmed',
    isOn: true,
  },
  {
    id: 'booking_cancelled',
    label: 'Booking cancelled',
    description: 'When a booking is cancelled',
    isOn: true,
  },
  {
    id: 'user_invited',
    label: 'User invited',
    description: 'When a user is invited to workspace',
    isOn: true,
    isSent: true,
  },
  {
    id: 'password_reset',
    label: 'Password reset',
    description: 'Password reset request',
    isOn: true,
    isSent: true,
  },
  {
    id: 'welcome_email',
    label: 'Welcome email',
    description: 'New user registration',
    isOn: true,
    isSent: true,
  },
  {
    id: 'weekly_digest',
    label: 'Weekly digest',
    description: 'Weekly activity summary',
    isOn: false,
  },
]

/**
 * As const keeps the ids as literal types, which lets the panel compare them with those in
 * previewed.
 */
export const templates = [
  { id: 'welcome', name: 'Welcome Email', description: 'Sent to new users after registration' },
  { id: 'password-reset', name: 'Password Reset', description: 'Password reset link email' },
  { id: 'invitation', name: 'Workspace Invitation', description: 'Invite users to join workspace' },
  { id: 'notification', name: 'Notification', description: 'General in-app notification email' },
  {
    id: 'booking-confirm',
    name: 'Booking Confirmation',
    description: 'Confirms a scheduled booking',
  },
  {
    id: 'meeting-reminder',
    name: 'Meeting Reminder',
    description: 'Sent before scheduled meetings',
  },
] as const

/**
 * Ids from templates for which wardel-mail-preview is asked. An id that templates lacks would
 * never get a button.
 */
export const previewed = ['welcome', 'invitation'] as const

/**
 * The order of the keys is the order of the figures in the panel.
 */
export const mailStatuses = {
  delivered: { label: 'Delivered', tone: 'success' },
  bounced: { label: 'Bounced', tone: 'warning' },
  failed: { label: 'Failed', tone: 'destructive' },
  pending: { label: 'Pending', tone: 'neutral' },
} as const
export type MailStatus = keyof typeof mailStatuses

export const mailCounts = tableQuery({
  key: ['wardel-mail-counts'],
  tables: ['admin_mail_log'],
  read: () => callDatabase('wardel_mail_counts', {}),
})

/** The system's own letters by name; whom its apps write to is their workspaces' matter. */
export const mailLog = tableQuery<Row<'admin_mail_log'>[]>({
  key: ['wardel-mail-log'],
  tables: ['admin_mail_log'],
  // Rows without an event are left out. The newest 100 remain, and the id settles the order among
  // letters of the same moment, so that the cut falls in the same place each time.
  read: async () =>
    dataOf(
      await supabase
        .from('admin_mail_log')
        .select()
        .not('event', 'is', null)
        .order('created_at', { ascending: false })
        .order('id')
        .limit(100),
    ) ?? [],
})
