/*
 * Holds the custom events of a workspace, a query for their figures, and the fixed list of events
 * a webhook can subscribe to. The figures come from a database function rather than from rows
 * counted in the browser. Their query names three tables, since a change in any of them can alter
 * the counts, and its key starts with the same word as the record set's.
 */
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'

export const customEvents = defineRecords({
  table: 'heraldo_custom_events',
  key: 'heraldo-custom-events',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Custom event created', removed: 'Custom event deleted' },
})

/** How often each event came in, and how many automations wait for it. */
export const eventFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-custom-events', workspaceId ?? null, 'figures'],
    tables: ['heraldo_custom_events', 'heraldo_events', 'heraldo_automations'],
    enabled: Boolean(workspaceId),
    // The empty string only satisfies the parameter's type: `enabled` stays false until there is a
    // workspace id.
    read: () => callDatabase('heraldo_event_figures', { p_workspace_id: workspaceId ?? '' }),
  })

/** What webhooks can be told of: chosen where one is made, and listed for those who write programs. */
export const webhookEvents = [
  { key: 'campaign.sent', label: 'Campaign Sent' },
  { key: 'campaign.opened', label: 'Email Opened' },
  { key: 'campaign.clicked', label: 'Link Clicked' },
  { key: 'campaign.bounced', label: 'Email Bounced' },
  { key: 'subscriber.created', label: 'Subscriber Created' },
  { key: 'subscriber.updated', label: 'Subscriber Updated' },
  { key: 'subscriber.unsubscribed', label: 'Subscriber Unsubscribed' },
  { key: 'subscriber.tag_added', label: 'Tag Added' },
  { key: 'tag.added', label: 'Tag Added, by its earlier name' },
  { key: 'tag.removed', label: 'Tag Removed' },
  { key: 'form.submitted', label: 'Form Submitted' },
  { key: 'automation.triggered', label: 'Automation Triggered' },
  { key: 'automation.completed', label: 'Automation Completed' },
] as const
