/*
 * Tells the shared rule editor what a helpdesk rule can be made of: the events that set it off,
 * the ticket fields it can test and the actions it can take. Most of that is fixed, but the agents
 * come from a hook, so the whole is built at render. Action labels and icons are joined here with
 * the input that each action needs.
 */
import type { RuleKinds, RuleSetting } from '#core/rules/ruleKinds.ts'
import { actionTypes } from '#lib/support/actions.ts'
import { templateHelp } from '#lib/support/fillTemplate.ts'
import {
  statusWords,
  ticketChannels,
  ticketPriorities,
  ticketStatuses,
} from '#lib/support/ticket.ts'
import { actionIcons } from '../parts/actionIcons.ts'
import { TagField } from '../parts/TagField.tsx'
import { useHelpdeskAgents } from '../records/agents.ts'

/**
 * Pairs each stored value with its readable label, in the shape that choices and select options
 * share.
 */
const worded = (values: readonly string[]) =>
  values.map((value) => ({ value, label: statusWords(value) }))

const tags: RuleSetting = {
  key: 'value',
  label: 'Tags',
  // A setting's value can be of another shape, such as text or nothing yet, while the tag field
  // needs an array. Anything else counts as no tags.
  input: ({ value, onChange }) => (
    <TagField value={Array.isArray(value) ? value : []} onChange={onChange} />
  ),
}

/** What the helpdesk can do by itself. The database knows events and actions by these names. */
export function useTicketRuleKinds(): RuleKinds {
  const { answering } = useHelpdeskAgents()
  // The user id is what gets stored, and the name is just shown. The list serves both the assign
  // action and the agent condition.
  const agents = answering.map(({ user_id, display_name }) => ({
    value: user_id,
    label: display_name,
  }))
  // Builds a setting that picks one value from a list. The label also makes the placeholder:
  // "Status" gives "Select status".
  const choice = (label: string, choices: RuleSetting['choices']): RuleSetting => ({
    key: 'value',
    label,
    kind: 'choice',
    choices,
    placeholder: `Select ${label.toLowerCase()}`,
  })
  // Keyed by the action types, so adding a type without a setting here fails to compile. Every
  // setting stores its input under the key 'value'.
  const settings: Record<keyof typeof actionTypes, RuleSetting> = {
    reply: {
      key: 'value',
      label: 'Reply',
      kind: 'long',
      placeholder: 'Reply message...',
      help: `${templateHelp} The customer reads that it is automatic.`,
    },
    note: { key: 'value', label: 'Note', kind: 'long', placeholder: 'For your colleagues...' },
    status: choice('Status', worded(ticketStatuses)),
    priority: choice('Priority', worded(ticketPriorities)),
    assign: choice('Agent', agents),
    add_tags: tags,
    remove_tags: tags,
  }
  // Object.entries widens the action keys to string, hence the cast when the setting is looked up.
  // It holds because settings has exactly those keys.
  return {
    app: 'assistra',
    noun: 'ticket',
    lacks: ['any', 'waiting'],
    events: {
      ticket_created: { label: 'A ticket comes in' },
      customer_replied: { label: 'The customer answers' },
      agent_replied: { label: 'Somebody answers the customer' },
      status_changed: { label: 'The status changes' },
      priority_changed: { label: 'The priority changes' },
      assigned: { label: 'Somebody gets a ticket' },
      deadline_missed: { label: 'A deadline is missed' },
    },
    fields: [
      { value: 'subject', label: 'Subject', type: 'text' },
      { value: 'description', label: 'First message', type: 'text' },
      { value: 'status', label: 'Status', type: 'select', options: worded(ticketStatuses) },
      { value: 'priority', label: 'Priority', type: 'select', options: worded(ticketPriorities) },
      { value: 'channel', label: 'Came by', type: 'select', options: worded(ticketChannels) },
      { value: 'tags', label: 'Tags', type: 'list' },
      { value: 'assignee_id', label: 'Agent', type: 'select', options: agents },
      { value: 'ai_category', label: 'Category', type: 'text' },
      { value: 'ai_sentiment', label: 'Mood', type: 'text' },
    ],
    actions: Object.fromEntries(
      Object.entries(actionTypes).map(([type, label]) => [
        type,
        { label, icon: actionIcons[type], settings: [settings[type as keyof typeof actionTypes]] },
      ]),
    ),
  }
}
