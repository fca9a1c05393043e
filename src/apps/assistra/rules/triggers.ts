import type { ConditionField } from '#core/filters/conditionFields.ts'
import { ticketChannels, ticketPriorities, ticketStatuses } from '#lib/support/ticket.ts'

/** What can set off a rule. The database knows them by these names. */
export const triggerEvents: Record<string, string> = {
  ticket_created: 'A ticket comes in',
  customer_replied: 'The customer answers',
  agent_replied: 'Somebody answers the customer',
  status_changed: 'The status changes',
  priority_changed: 'The priority changes',
  assigned: 'Somebody gets a ticket',
  deadline_missed: 'A deadline is missed',
}

/** What a rule can ask of a ticket before it acts. */
export const ticketFields: readonly ConditionField[] = [
  { value: 'subject', label: 'Subject', type: 'text' },
  { value: 'description', label: 'First message', type: 'text' },
  { value: 'status', label: 'Status', type: 'select', options: [...ticketStatuses] },
  { value: 'priority', label: 'Priority', type: 'select', options: [...ticketPriorities] },
  { value: 'channel', label: 'Came by', type: 'select', options: [...ticketChannels] },
  { value: 'tags', label: 'Tags', type: 'list' },
  { value: 'assignee_id', label: 'Agent', type: 'text' },
  { value: 'ai_category', label: 'Category', type: 'text' },
  { value: 'ai_sentiment', label: 'Mood', type: 'text' },
]
