import { Bell, Inbox, ListTodo, Mail, UserPlus, UserRoundX } from 'lucide-react'
import type { ConditionField } from '#core/filters/conditionFields.ts'
import type { RuleKinds } from '#core/rules/ruleKinds.ts'
import { type FormQuestion, optionsOf } from '#lib/forms/form.ts'
import { answerable } from '#lib/forms/logic.ts'

const act = (action: string, settings: object = {}) => ({
  kind: 'act' as const,
  id: action,
  action,
  settings: { ...settings },
})

const general: readonly ConditionField[] = [
  { value: 'respondent', label: 'Name', type: 'text' },
  { value: 'email', label: 'Email', type: 'text' },
  { value: 'language', label: 'Language', type: 'text' },
  { value: 'device', label: 'Device', type: 'select', options: ['mobile', 'tablet', 'desktop'] },
]

/** Their answers have several parts, or none that could be compared. Name and address stand among the general fields. */
const unasked = ['contact_info', 'address', 'phone', 'matrix', 'signature', 'payment']

const kinds: Record<string, ConditionField['type']> = {
  number: 'number',
  rating: 'number',
  scale: 'number',
  nps: 'number',
  date: 'date',
  multiple_choice: 'select',
  dropdown: 'select',
  yes_no: 'select',
  legal: 'select',
  checkbox: 'list',
  ranking: 'list',
}

/** What a condition can ask of an answer. */
const fieldOf = (question: FormQuestion): ConditionField => {
  const isList = question.type === 'picture_choice' && question.validation?.multipleSelection
  const type = isList ? 'list' : (kinds[question.type] ?? 'text')
  const options = question.type === 'yes_no' ? ['Yes', 'No'] : optionsOf(question)
  return {
    value: `custom_fields.${question.id}`,
    label: question.title || 'Untitled',
    type,
    ...((type === 'select' || type === 'list') && {
      options:
        question.type === 'legal'
          ? [{ value: 'true', label: 'Accepted' }]
          : options.map((value) => ({ value, label: value })),
    }),
  }
}

/** What workflows can wait for and do. `app.inquira_act` does it. */
export const workflowKinds = (questions: readonly FormQuestion[] = []): RuleKinds => ({
  app: 'inquira',
  noun: 'answer',
  events: {
    submitted: { label: 'Somebody answered', icon: Inbox },
    partial: { label: 'Somebody stopped before the end', icon: UserRoundX },
  },
  fields: [
    ...answerable(questions)
      .filter(({ type }) => !unasked.includes(type))
      .map(fieldOf),
    ...general,
  ],
  actions: {
    send_email: {
      label: 'Write to whoever answered',
      icon: Mail,
      settings: [
        { key: 'subject', label: 'Subject', placeholder: 'Thank you for your answers' },
        {
          key: 'message',
          label: 'Message',
          kind: 'long',
          placeholder: 'Dear {{name}}, thank you for filling in “{{form_name}}”.',
          help: '{{name}} and {{form_name}} are filled in. Web addresses that visitors typed are left out.',
        },
      ],
    },
    notify_team: {
      label: 'Tell my team',
      icon: Bell,
      settings: [
        { key: 'message', label: 'Notice', placeholder: '{{name}} answered {{form_name}}' },
      ],
    },
    create_task: {
      label: 'Make a task',
      icon: ListTodo,
      settings: [
        { key: 'title', label: 'Task', placeholder: 'Call {{name}} back' },
        { key: 'days', label: 'Due in days', kind: 'number', initial: 2, most: 365 },
      ],
    },
    add_contact: { label: 'Add as a contact', icon: UserPlus },
  },
  samples: [
    {
      name: 'Thank everybody, and ask again after three days',
      description: 'A letter at once, and another one three days later',
      event: 'submitted',
      steps: [
        act('send_email', {
          subject: 'Thank you for your answers',
          message: 'Dear {{name}},\n\nthank you for filling in “{{form_name}}”.',
        }),
        { kind: 'wait', id: 'wait', days: 3, hours: 0 },
        {
          ...act('send_email', {
            subject: 'Is there anything else?',
            message:
              'Dear {{name}},\n\nif something has come to your mind since, just write to us.',
          }),
          id: 'again',
        },
      ],
    },
    {
      name: 'Follow up on new contacts',
      description: 'A contact, a notice for the team, and a task for you',
      event: 'submitted',
      steps: [
        act('add_contact'),
        act('notify_team', { message: '{{name}} answered {{form_name}}' }),
        act('create_task', { title: 'Call {{name}} back', days: 2 }),
      ],
    },
    {
      name: 'Write to people who stopped',
      description: 'An hour after they left',
      event: 'partial',
      steps: [
        act('send_email', {
          subject: 'Your answers are still there',
          message: 'You began to fill in “{{form_name}}”. Open it in the same window to go on.',
        }),
      ],
    },
  ],
  records: { table: 'inquira_responses', name: 'respondent' },
})
