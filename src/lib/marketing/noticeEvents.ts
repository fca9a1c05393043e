/** What people can be told of, with how they hear of it until they choose otherwise. */
export const notificationEvents = [
  event('campaign_sent', 'Campaign sent', 'When a campaign finishes sending', 'campaigns', '✅'),
  event(
    'campaign_scheduled',
    'Campaign scheduled',
    'When a campaign is scheduled for sending',
    'campaigns',
    '📅',
    { email: false },
  ),
  event(
    'campaign_failed',
    'Campaign failed',
    'When a campaign send encounters errors',
    'campaigns',
    '❌',
  ),
  event(
    'new_subscriber',
    'New subscriber',
    'When someone subscribes via a form',
    'subscribers',
    '🆕',
    { email: false },
  ),
  event(
    'subscriber_unsubscribed',
    'Subscriber unsubscribed',
    'When a subscriber opts out',
    'subscribers',
    '👋',
    { email: false },
  ),
  event(
    'subscriber_milestone',
    'Subscriber milestone',
    'When subscriber count reaches a milestone',
    'subscribers',
    '🎉',
  ),
  event(
    'bounce_threshold',
    'Bounce rate alert',
    'When bounce rate exceeds threshold',
    'deliverability',
    '⛔',
  ),
  event(
    'complaint_threshold',
    'Complaint alert',
    'When complaint rate exceeds threshold',
    'deliverability',
    '🚨',
  ),
  event(
    'reputation_drop',
    'Reputation drop',
    'When domain reputation score drops significantly',
    'deliverability',
    '📉',
  ),
  event(
    'automation_error',
    'Automation error',
    'When an automation step fails',
    'automations',
    '⚠️',
  ),
  event(
    'automation_completed',
    'Automation completed',
    'When all contacts complete an automation',
    'automations',
    '🏁',
    { email: false },
  ),
  event(
    'weekly_digest',
    'Weekly digest',
    'Summary of all campaigns from past week',
    'system',
    '📊',
    { in_app: false },
  ),
  event('monthly_report', 'Monthly report', 'Monthly performance overview', 'system', '📋', {
    in_app: false,
  }),
]

/**
 * The keys are what the events above name as their category. Both sides are plain strings, so the
 * compiler does not notice a misspelt one: a new category needs its entry here, and a renamed key
 * has to change in every event that uses it.
 */
export const notificationCategories = [
  { key: 'campaigns', label: 'Campaigns', icon: '📧' },
  { key: 'subscribers', label: 'Subscribers', icon: '👤' },
  { key: 'deliverability', label: 'Deliverability', icon: '📬' },
  { key: 'automations', label: 'Automations', icon: '⚡' },
  { key: 'system', label: 'System', icon: '⚙️' },
]

/**
 * 'off' is one of the values, so whoever reads this setting has to handle it beside the real
 * intervals. The 'weekly' here is a frequency, and separate from the event 'weekly_digest'.
 */
export const digestFrequencies = [
  { value: 'instant', label: 'Instant' },
  { value: 'hourly', label: 'Hourly' },
  { value: 'daily', label: 'Daily digest' },
  { value: 'weekly', label: 'Weekly digest' },
  { value: 'off', label: 'Off' },
]

/**
 * Has to stay a function declaration: the list at the top calls it while the module loads, which
 * works only because declarations are hoisted. A const in this place would throw there.
 */
function event(
  key: string,
  label: string,
  description: string,
  category: string,
  icon: string,
  usual: { email?: boolean; in_app?: boolean } = {},
) {
  // Both ways are on unless the event says otherwise, since the later spread wins: { email: false
  // } becomes { email: false, in_app: true }. noticeDefaults passes these on by key, and of two
  // events with the same key only the last would remain there.
  return { key, label, description, category, icon, usual: { email: true, in_app: true, ...usual } }
}

/** By event, for the database. */
export const noticeDefaults = Object.fromEntries(
  notificationEvents.map(({ key, usual }) => [key, usual]),
)
