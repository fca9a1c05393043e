/*
 * Describes what rules about investors can wait for, test and do, as data for the shared rule
 * screens; nothing here runs a rule. Two catalogues come out of it, one for automations and one
 * for letter sequences. Both spread the same investor fields and build their actions with
 * `actionsBy`, differing in whose name the letters carry. Samples point at events, actions and
 * setting keys by plain text, so a renamed key has to be renamed in the samples too.
 */
import {
  Banknote,
  Bell,
  CalendarClock,
  CalendarPlus,
  FolderLock,
  GitBranch,
  ListTodo,
  Mail,
  MailOpen,
  Reply,
  StickyNote,
  Tag,
  Thermometer,
  UserPlus,
  Users,
} from 'lucide-react'
import type { RuleKinds, RuleSetting } from '#core/rules/ruleKinds.ts'
import { fundraiseStages, investorTypes } from '#lib/fundraising/records.ts'

/**
 * The register's stages as choices, from the one list in `records.ts`. They feed the stage event,
 * the Update Stage action and the filter field, so a new stage turns up in all three.
 */
const stages = fundraiseStages.map(({ id, label }) => ({ value: id, label }))
/**
 * The value is its own label here, so these read in lower case. The filter field `warmth` in
 * `shared` spells out the same three values and has to be kept in step.
 */
const warmths = ['hot', 'warm', 'cold'].map((value) => ({ value, label: value }))
/**
 * Settings for an event that goes from one value to another. Stage and warmth changes both use the
 * keys `from` and `to`; a sample may fill just one, as `{ to: 'first_meeting' }` does.
 */
const fromTo = (choices: RuleSetting['choices']): RuleSetting[] => [
  { key: 'from', label: 'From', kind: 'choice', choices },
  { key: 'to', label: 'To', kind: 'choice', choices },
]
/**
 * The two settings of an action that writes to an investor. Names in double braces stay in the
 * text as they are, to be filled in when a letter goes out, while `${sender}` is put in here and
 * now. So `sender` is a phrase for the help line, such as 'whoever adds the investor', and not a
 * person's name.
 */
const letter = (sender: string, placeholder: string): RuleSetting[] => [
  { key: 'subject', label: 'Subject' },
  {
    key: 'message',
    label: 'Text',
    kind: 'long',
    placeholder,
    help: `{{name}}, {{firm}}, {{company}}, {{round}}, {{sender}} and {{link}} are filled in. It goes out in the name of ${sender}.`,
  },
]
/**
 * The key is the same wherever this is used; only the suggested number differs: 1 for a task, 3
 * for a follow-up. The event `days_since_contact` has a key of its own, `days_after`.
 */
const days = (initial: number): RuleSetting => ({
  key: 'days',
  label: 'Days from then',
  kind: 'number',
  initial,
})

/** Letters go out in the name of the sender, in words. */
const actionsBy = (sender: string): RuleKinds['actions'] => ({
  send_email: {
    label: 'Send Email',
    icon: Mail,
    settings: letter(
      sender,
      'Hi {{name}},\n\nHave you had time to look at our deck?\n\nBest,\n{{sender}}',
    ),
  },
  share_dataroom: {
    label: 'Share Data Room',
    icon: FolderLock,
    settings: letter(
      sender,
      'Hi {{name}},\n\nHere is our data room: {{link}}\n\nBest,\n{{sender}}',
    ),
  },
  create_task: {
    label: 'Create Task',
    icon: ListTodo,
    settings: [
      { key: 'title', label: 'Task', placeholder: 'Prepare the call with {{name}}' },
      days(1),
    ],
  },
  notify_team: {
    label: 'Notify Team',
    icon: Users,
    settings: [{ key: 'message', label: 'Message', placeholder: '{{name}} is now in {{stage}}' }],
  },
  schedule_followup: { label: 'Schedule Follow-Up', icon: CalendarPlus, settings: [days(3)] },
  update_stage: {
    label: 'Update Stage',
    icon: GitBranch,
    settings: [{ key: 'stage', label: 'To', kind: 'choice', choices: stages }],
  },
  add_tag: { label: 'Add Tag', icon: Tag, settings: [{ key: 'tag', label: 'Tag' }] },
  log_activity: {
    label: 'Log Activity',
    icon: StickyNote,
    settings: [{ key: 'title', label: 'What', placeholder: 'Sent the closing documents' }],
  },
})

/**
 * What both catalogues have in common: the investor's columns that a filter can test, and the
 * table the records come from. Options are bare values without labels, hence the mapping of
 * `stages`. A sample's filter names a field by its `value`, as the one on `warmth` does.
 */
const shared = {
  noun: 'investor',
  fields: [
    { value: 'stage', label: 'Stage', type: 'select', options: stages.map(({ value }) => value) },
    { value: 'warmth', label: 'Warmth', type: 'select', options: ['hot', 'warm', 'cold'] },
    { value: 'type', label: 'Type', type: 'select', options: Object.keys(investorTypes) },
    { value: 'firm', label: 'Firm', type: 'text' },
    { value: 'thesis_fit_score', label: 'Thesis fit', type: 'number' },
    { value: 'committed_total', label: 'Committed', type: 'number' },
    { value: 'last_contact_date', label: 'Last contact', type: 'date' },
  ],
  records: { table: 'capitra_investors', name: 'name' },
} satisfies Partial<RuleKinds>

/**
 * Builds one step of a sample. The id falls back to the action's name, which will do while an
 * action occurs once in a sample; the sequence sends three letters and so passes 'first', 'second'
 * and 'third' to tell its steps apart. `as const` keeps `kind` a literal, as the 'wait' steps
 * beside it have theirs. Action and settings are typed loosely, so a misspelled name gets past the
 * compiler here.
 */
const act = (action: string, settings: object, id = action) => ({
  kind: 'act' as const,
  id,
  action,
  settings: { ...settings },
})

/** What a round's automations can wait for and do. `app.capitra_act` does it. */
export const automationKinds: RuleKinds = {
  ...shared,
  app: 'capitra',
  actions: actionsBy('whoever wrote this'),
  events: {
    stage_change: { label: 'Stage Changed', icon: GitBranch, settings: fromTo(stages) },
    investor_added: { label: 'Investor Added', icon: UserPlus },
    commitment_received: { label: 'Commitment Received', icon: Banknote },
    wire_received: { label: 'Wire Received', icon: Banknote },
    document_viewed: { label: 'Document Viewed', icon: FolderLock },
    email_opened: { label: 'Email Opened', icon: MailOpen },
    email_replied: { label: 'Email Replied', icon: Reply },
    meeting_scheduled: { label: 'Meeting Scheduled', icon: CalendarPlus },
    days_since_contact: {
      label: 'Days Since Contact',
      icon: CalendarClock,
      settings: [{ key: 'days_after', label: 'Days', kind: 'number', initial: 7 }],
    },
    warmth_change: { label: 'Warmth Changed', icon: Thermometer, settings: fromTo(warmths) },
  },
  samples: [
    {
      name: 'Follow up after the first meeting',
      description: 'Plans the next touch three days after somebody reaches the first meeting',
      event: 'stage_change',
      eventSettings: { to: 'first_meeting' },
      steps: [act('schedule_followup', { days: 3 })],
    },
    {
      name: 'Open the data room for diligence',
      description: 'Sends the link once somebody begins with due diligence',
      event: 'stage_change',
      eventSettings: { to: 'due_diligence' },
      steps: [
        act('share_dataroom', {
          subject: 'Our data room',
          message:
            'Hi {{name}},\n\nThank you for taking a closer look. Here is our data room: {{link}}\n\nBest,\n{{sender}}',
        }),
      ],
    },
    {
      name: 'Wake what has gone quiet',
      description: 'Tells the team after ten days of silence from a hot investor',
      event: 'days_since_contact',
      eventSettings: { days_after: 10 },
      filter: { logic: 'and', conditions: [{ field: 'warmth', operator: 'equals', value: 'hot' }] },
      steps: [act('notify_team', { message: 'Nobody has spoken with {{name}} for ten days' })],
    },
    {
      name: 'Prepare the wire',
      description: 'A task for whoever commits',
      event: 'commitment_received',
      steps: [act('create_task', { title: 'Send {{name}} the wire details', days: 1 })],
    },
  ],
}

/** Letters that follow each other, until somebody answers. */
export const sequenceKinds: RuleKinds = {
  ...shared,
  app: 'capitra/sequences',
  called: {
    one: 'sequence',
    about: 'Its letters go out in the name of whoever adds the investors.',
  },
  actions: actionsBy('whoever adds the investor'),
  events: { begun: { label: 'Somebody is added to it', icon: Bell } },
  samples: [
    {
      name: 'Three letters to somebody new',
      description: 'An introduction, then two short follow-ups. It ends with an answer.',
      event: 'begun',
      steps: [
        act(
          'send_email',
          {
            subject: '{{company}}',
            message:
              'Hi {{name}},\n\nI am a founder of {{company}}. We are raising our {{round}}, and your work made me think of you.\n\nWould you have 20 minutes this week?\n\nBest,\n{{sender}}',
          },
          'first',
        ),
        { kind: 'wait', id: 'wait-1', days: 4, hours: 0 },
        act(
          'send_email',
          {
            subject: 'Re: {{company}}',
            message:
              'Hi {{name}},\n\nA short reminder of my last letter. May I send you our deck?\n\nBest,\n{{sender}}',
          },
          'second',
        ),
        { kind: 'wait', id: 'wait-2', days: 7, hours: 0 },
        act(
          'send_email',
          {
            subject: 'Re: {{company}}',
            message:
              'Hi {{name}},\n\nThis is my last letter for now. If the time is wrong, just say so, and I will write again with the next round.\n\nBest,\n{{sender}}',
          },
          'third',
        ),
      ],
    },
  ],
}
