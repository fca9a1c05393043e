/*
 * Declares, as plain data, the events that contract rules can wait for, the fields their filters
 * can test, the actions they can take, and ready-made samples that combine these. Strings tie the
 * parts together: a sample's event is a key of events, its eventSettings use the setting keys
 * declared there, and a step's action is a key of actions, so a rename has to be made on both
 * sides. Small helpers build the pieces that repeat. Statuses, types and priorities come from the
 * shared contract lists, so a new status turns up in choices and filters without a change here.
 */
import {
  Archive,
  Bell,
  CalendarClock,
  CircleCheck,
  FilePlus2,
  FileSignature,
  ListTodo,
  Stamp,
  Tag,
  TrendingUp,
} from 'lucide-react'
import type { RuleKinds, RuleSetting } from '#core/rules/ruleKinds.ts'
import { contractPriorities, contractStatuses, contractTypes } from '#lib/contracts/contracts.ts'
import { optionsOf } from '#lib/optionsOf.ts'

/**
 * Built once and shared by the two settings of status_changed, so that from and to offer the same
 * statuses in the same order.
 */
const statuses = optionsOf(contractStatuses)
/**
 * Gives a new setting object on each call. The two events that look ahead to a date share the key
 * days_before, yet each starts from its own number: 30 for an expiry, 60 for the end of notice.
 * The samples write the same key into their eventSettings, so it can't be renamed here alone.
 */
const daysBefore = (initial: number): RuleSetting => ({
  key: 'days_before',
  label: 'Days before',
  kind: 'number',
  initial,
})
/**
 * Builds one step of a sample. The action's name doubles as the step's id, which tells steps apart
 * as long as a sample uses an action once. The sample for signed contracts has two
 * create_obligation steps and therefore overrides the second id with 'tell'. Settings are copied
 * by the spread, so a step never holds the caller's own object; act('escalate_approval') ends up
 * with settings of {}.
 */
const act = (action: string, settings: object = {}) => ({
  kind: 'act' as const,
  id: action,
  action,
  settings: { ...settings },
})
/**
 * A filter with a single condition, where 'and' has nothing to join but the shape stays that of a
 * longer filter. The value is text, as is the '100000' that the high-value sample compares with a
 * number field. The archive sample uses it to pass over a contract whose status is no longer
 * 'expired' when its 90 days are up.
 */
const only = (field: string, operator: string, value: string) => ({
  logic: 'and' as const,
  conditions: [{ field, operator, value }],
})

/** What contracts' rules can wait for and do. `app.pactora_act` does it, `app.pactora_morning` watches the days. */
export const contractRules: RuleKinds = {
  app: 'pactora',
  noun: 'contract',
  events: {
    created: { label: 'Contract created', icon: FilePlus2 },
    status_changed: {
      label: 'Status changed',
      icon: CircleCheck,
      settings: [
        { key: 'from', label: 'From', kind: 'choice', choices: statuses },
        { key: 'to', label: 'To', kind: 'choice', choices: statuses },
      ],
    },
    approved: { label: 'Contract approved', icon: Stamp },
    approval_pending_too_long: {
      label: 'Approval waits too long',
      icon: Stamp,
      settings: [{ key: 'days_pending', label: 'Working days', kind: 'number', initial: 5 }],
    },
    signed: { label: 'Contract signed', icon: FileSignature },
    renewed: { label: 'Contract renewed', icon: CalendarClock },
    contract_expiring_soon: {
      label: 'Contract expires soon',
      icon: CalendarClock,
      settings: [daysBefore(30)],
    },
    renewal_deadline_approaching: {
      label: 'Last day for notice comes near',
      icon: CalendarClock,
      settings: [daysBefore(60)],
    },
    contract_expired: {
      label: 'Contract has expired',
      icon: CalendarClock,
      settings: [{ key: 'days_after', label: 'Days after', kind: 'number', initial: 90 }],
    },
  },
  fields: [
    { value: 'title', label: 'Title', type: 'text' },
    { value: 'contract_type', label: 'Type', type: 'select', options: Object.keys(contractTypes) },
    { value: 'status', label: 'Status', type: 'select', options: Object.keys(contractStatuses) },
    {
      value: 'priority',
      label: 'Priority',
      type: 'select',
      options: Object.keys(contractPriorities),
    },
    { value: 'value', label: 'Value', type: 'number' },
    { value: 'currency', label: 'Currency', type: 'text' },
    { value: 'risk_score', label: 'Risk', type: 'number' },
    { value: 'department', label: 'Department', type: 'text' },
  ],
  actions: {
    send_notification: {
      label: 'Tell the owner',
      icon: Bell,
      settings: [
        {
          key: 'message',
          label: 'Message',
          kind: 'long',
          placeholder: 'Contract {{title}} expires in {{days}} days',
        },
      ],
    },
    tag_contract: { label: 'Add a tag', icon: Tag, settings: [{ key: 'tag', label: 'Tag' }] },
    archive_contract: { label: 'Archive', icon: Archive },
    escalate_approval: { label: 'Bring the approval before an admin', icon: TrendingUp },
    create_obligation: {
      label: 'Create an obligation',
      icon: ListTodo,
      settings: [
        { key: 'title', label: 'Title', placeholder: 'File the signed copy' },
        { key: 'days', label: 'Due after days', kind: 'number', initial: 14 },
      ],
    },
  },
  samples: [
    {
      name: 'Notify on expiring contracts',
      description: 'Send notification 30 days before contract expiration',
      event: 'contract_expiring_soon',
      eventSettings: { days_before: 30 },
      steps: [act('send_notification', { message: 'Contract {{title}} expires in {{days}} days' })],
    },
    {
      name: 'Escalate stale approvals',
      description: 'Escalate approvals pending more than 5 business days',
      event: 'approval_pending_too_long',
      eventSettings: { days_pending: 5 },
      steps: [act('escalate_approval')],
    },
    {
      name: 'Auto-tag high-value contracts',
      description: 'Tag contracts exceeding $100K as high-value',
      event: 'created',
      filter: {
        logic: 'and',
        conditions: [
          { field: 'value', operator: 'greater_than', value: '100000' },
          { field: 'currency', operator: 'equals', value: 'USD' },
        ],
      },
      steps: [act('tag_contract', { tag: 'high-value' })],
    },
    {
      name: 'Archive expired contracts',
      description: 'Automatically archive contracts 90 days after expiration',
      event: 'contract_expired',
      eventSettings: { days_after: 90 },
      filter: only('status', 'equals', 'expired'),
      steps: [act('archive_contract')],
    },
    {
      name: 'Renewal reminder',
      description: 'Remind the owner 60 days before renewal deadline',
      event: 'renewal_deadline_approaching',
      eventSettings: { days_before: 60 },
      steps: [
        act('send_notification', { message: 'Notice on {{title}} can be given for {{days}} days' }),
      ],
    },
    {
      name: 'Post-signature obligation setup',
      description: 'Create standard obligations when all signatures are collected',
      event: 'signed',
      steps: [
        act('create_obligation', { title: 'File the signed copy', days: 14 }),
        { ...act('create_obligation', { title: 'Tell everyone concerned', days: 7 }), id: 'tell' },
      ],
    },
  ],
  records: { table: 'pactora_contracts', name: 'title' },
}
