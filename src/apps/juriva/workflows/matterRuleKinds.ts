/*
 * Describes as plain data which events, fields, actions and sample rules the shared rules view
 * offers for matters. The choices of statuses and practice areas are derived from the tables in
 * `practice.ts`, so settings and fields offer the same values. The samples refer to the rest by
 * string keys: `event` is a key of `events`, the second argument of `act` is a key of `actions`,
 * and the settings use the keys that this action declares. `act` takes plain strings, so renaming
 * an action means changing the samples by hand.
 */
import { Bell, CalendarPlus, CircleCheck, Flag, FolderPlus, UserRoundCheck } from 'lucide-react'
import type { RuleKinds } from '#core/rules/ruleKinds.ts'
import { matterStatuses, practiceAreas } from '#lib/legal/practice.ts'

/**
 * Each value of this table is an object, from which only the label is taken. The key becomes the
 * stored value, as with `court`, which the samples below name in `to`. The order of the table is
 * the order of the choices.
 */
const statuses = Object.entries(matterStatuses).map(([value, { label }]) => ({ value, label }))
/**
 * Here the value of each entry is the label itself, so nothing is unpacked from it, unlike with
 * the statuses above.
 */
const areas = Object.entries(practiceAreas).map(([value, label]) => ({ value, label }))

/**
 * Builds one step of a sample. `as const` keeps `kind` at the literal type `'act'`, which tells it
 * from the `'wait'` step in the last sample. The ids only differ within one sample, such as
 * `letter` and `facts`.
 */
const act = (id: string, action: string, settings: object) => ({
  kind: 'act' as const,
  id,
  action,
  settings: { ...settings },
})
/**
 * Shared by deadlines and milestones, so both start from 14 days. The samples give their own
 * number, such as 3 for the engagement letter.
 */
const days = { key: 'days', label: 'Due after days', kind: 'number', initial: 14 } as const

/** What the rules of matters can wait for and do. `app.juriva_act` does it. */
export const matterRules: RuleKinds = {
  app: 'juriva',
  noun: 'matter',
  events: {
    opened: { label: 'Matter opened', icon: FolderPlus },
    status_changed: {
      label: 'Status changed',
      icon: CircleCheck,
      settings: [
        { key: 'from', label: 'From', kind: 'choice', choices: statuses },
        { key: 'to', label: 'To', kind: 'choice', choices: statuses },
      ],
    },
    assigned: { label: 'Somebody else is responsible', icon: UserRoundCheck },
  },
  fields: [
    { value: 'title', label: 'Title', type: 'text' },
    { value: 'client', label: 'Client', type: 'text' },
    { value: 'practice_area', label: 'Practice area', type: 'select', options: areas },
    { value: 'status', label: 'Status', type: 'select', options: statuses },
  ],
  actions: {
    send_notification: {
      label: 'Tell whoever is responsible',
      icon: Bell,
      settings: [
        {
          key: 'message',
          label: 'Message',
          kind: 'long',
          placeholder: '{{title}} is in court now',
        },
      ],
    },
    add_deadline: {
      label: 'Add a deadline',
      icon: CalendarPlus,
      settings: [{ key: 'title', label: 'Title', placeholder: 'Answer the claim' }, days],
    },
    add_milestone: {
      label: 'Add a milestone',
      icon: Flag,
      settings: [
        {
          key: 'title',
          label: 'Title',
          placeholder: 'First draft',
          help: 'Clients see milestones on their page.',
        },
        days,
      ],
    },
    set_status: {
      label: 'Change the status',
      icon: CircleCheck,
      settings: [{ key: 'status', label: 'Status', kind: 'choice', choices: statuses }],
    },
  },
  samples: [
    {
      name: 'Begin of a matter',
      description: 'The first steps of every new matter, each with its day',
      event: 'opened',
      steps: [
        act('letter', 'add_deadline', { title: 'Send the engagement letter', days: 3 }),
        act('facts', 'add_milestone', { title: 'Facts and papers collected', days: 14 }),
      ],
    },
    {
      name: 'On to court',
      description: 'What is due once a matter is in court',
      event: 'status_changed',
      eventSettings: { to: 'court' },
      steps: [
        act('tell', 'send_notification', { message: '{{title}} is in court now' }),
        act('list', 'add_deadline', { title: 'List witnesses and evidence', days: 10 }),
      ],
    },
    {
      name: 'End of a matter',
      description: 'So that nothing stays behind when a matter is closed',
      event: 'status_changed',
      eventSettings: { to: 'closed' },
      steps: [
        act('bill', 'add_deadline', { title: 'Bill the last hours', days: 7 }),
        act('papers', 'add_deadline', { title: 'Give originals back to the client', days: 14 }),
      ],
    },
    {
      name: 'Stale talks',
      description: 'Asks after 30 days whether the other side has answered',
      event: 'status_changed',
      eventSettings: { to: 'negotiation' },
      steps: [
        { kind: 'wait', id: 'wait', days: 30, hours: 0 },
        act('ask', 'send_notification', { message: 'Has the other side of {{title}} answered?' }),
      ],
    },
  ],
  records: { table: 'juriva_matters', name: 'title' },
}
