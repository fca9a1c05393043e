/** What can be exported, each with the columns of its file. */
export const exportTypes = {
  subscribers: {
    label: 'Subscribers',
    description: 'Export subscriber profiles with engagement data',
    columns: [
      'email',
      'first_name',
      'last_name',
      'phone',
      'tags',
      'engagement_score',
      'lifecycle_stage',
      'source',
      'subscribed_at',
      'unsubscribed_at',
    ],
  },
  campaigns: {
    label: 'Campaigns',
    description: 'Export campaign metadata and performance stats',
    columns: [
      'name',
      'subject',
      'status',
      'type',
      'channel',
      'sent_at',
      'sent',
      'delivered',
      'opened',
      'clicked',
      'bounced',
      'unsubscribed',
    ],
  },
  sends: {
    label: 'Send History',
    description: 'Export email send records with delivery status',
    columns: [
      'email',
      'campaign',
      'status',
      'sent_at',
      'delivered_at',
      'opened_at',
      'clicked_at',
      'bounced_at',
      'bounce_type',
      'unsubscribed_at',
    ],
  },
  segments: {
    label: 'Segments',
    description: 'Export segment definitions and member lists',
    columns: ['segment', 'conditions', 'email', 'first_name', 'last_name'],
  },
  audiences: {
    label: 'Audiences',
    description: 'Export audience lists with subscriber counts',
    columns: ['name', 'description', 'subscriber_count', 'double_optin', 'created_at'],
  },
} as const

/**
 * The union of the keys above, such as 'subscribers' or 'sends', so a new entry there widens it by
 * itself, and code that handles each type by name has to follow. It exists only while compiling: a
 * name that arrives as plain text has to be looked up in exportTypes before it is used as one of
 * these. Renaming a key changes the accepted name as well, while the label can change freely.
 */
export type ExportType = keyof typeof exportTypes
