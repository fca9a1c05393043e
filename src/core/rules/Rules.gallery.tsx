/*
 * Sample data and a page that shows RuleList without a database. It describes the events, fields
 * and actions of an app for contracts, builds two rules from them with newRule, and keeps the
 * rules in React state. RuleList reports each save, switch and removal through callbacks, which
 * put a new array into that state.
 */
import { Bell, CalendarClock, FileSignature, Tag } from 'lucide-react'
import { useState } from 'react'
import type { Rule } from '#lib/rules/ruleSteps.ts'
import { RuleList } from './RuleList.tsx'
import { type ListedRule, newRule, type RuleKinds } from './ruleKinds.ts'

/**
 * The action's key doubles as the step's id. StepList uses ids as React keys and to find the step
 * to move or remove, so two steps of one list must not be made with the same action here.
 */
const act = (action: string, settings: object) => ({
  kind: 'act' as const,
  id: action,
  action,
  settings: { ...settings },
})

/** All that an app says of its rules. */
const kinds: RuleKinds = {
  app: 'sample',
  noun: 'contract',
  events: {
    signed: { label: 'Contract signed', icon: FileSignature },
    status_changed: {
      label: 'Status changed',
      settings: [
        {
          key: 'to',
          label: 'To',
          kind: 'choice',
          choices: [
            { value: 'expired', label: 'Expired' },
            { value: ['signed', 'active'], label: 'Signed or active' },
          ],
        },
      ],
    },
    expires: {
      label: 'Contract expires soon',
      icon: CalendarClock,
      settings: [{ key: 'days_before', label: 'Days before', kind: 'number', initial: 30 }],
    },
  },
  fields: [
    { value: 'title', label: 'Title', type: 'text' },
    { value: 'value', label: 'Value', type: 'number' },
    { value: 'status', label: 'Status', type: 'select', options: ['draft', 'signed', 'expired'] },
  ],
  actions: {
    tag: { label: 'Add a tag', icon: Tag, settings: [{ key: 'tag', label: 'Tag' }] },
    notify: {
      label: 'Tell somebody',
      icon: Bell,
      settings: [
        {
          key: 'person',
          label: 'Person',
          kind: 'choice',
          choices: ['Amara Okafor', 'Benedikt Lindqvist-Søndergaard'].map((name) => ({
            value: name,
            label: name,
          })),
        },
        {
          key: 'message',
          label: 'Message',
          kind: 'long',
          placeholder: '{{title}} expires in {{days_before}} days',
        },
      ],
    },
  },
  samples: [
    {
      name: 'Tag high-value contracts',
      event: 'signed',
      filter: {
        logic: 'and',
        conditions: [{ field: 'value', operator: 'greater_than', value: '100000' }],
      },
      steps: [act('tag', { tag: 'high-value' })],
    },
    {
      name: 'Tell me before a contract expires',
      description: 'A notice 30 days before, to whomever you choose',
      event: 'expires',
      steps: [act('notify', { message: '{{title}} expires in {{days_before}} days' })],
    },
  ],
}

/**
 * What follows the spread wins over what newRule fills in, such as its empty name. newRule also
 * takes the event's initial settings: "expires" starts with days_before 30, while "status_changed"
 * starts with none, as its only setting has no initial value. The second rule shows the longer
 * cases: a wait, a question with one empty branch, a long name and a problem.
 */
const stored: ListedRule[] = [
  {
    ...newRule(kinds, { event: 'expires', steps: [act('tag', { tag: 'renew' })] }),
    id: '1',
    name: 'Tag what has to be renewed',
    isActive: true,
    runCount: 15,
    lastRunAt: new Date(Date.now() - 3 * 86_400_000).toISOString(),
  },
  {
    ...newRule(kinds, {
      event: 'status_changed',
      steps: [
        { kind: 'wait', id: 'wait', days: 90, hours: 0 },
        {
          kind: 'ask',
          id: 'ask',
          logic: 'and',
          conditions: [{ field: 'status', operator: 'equals', value: 'expired' }],
          yes: [act('tag', { tag: 'archive' })],
          no: [],
        },
      ],
    }),
    id: '2',
    name: 'Archive expired contracts after ninety days, unless somebody renewed them meanwhile',
    isActive: false,
    problem: 'Whoever wrote this rule has left. Look at it and switch it on.',
  },
]

/** Rules that people put together from what an app describes. In an app, `AppRules` stores and runs them. */
export default function Rules() {
  // The changes live only as long as the component is mounted; after that the two stored rules are
  // back.
  const [rules, setRules] = useState(stored)
  // With an id the rule is changed in its place, without one it is added at the end with a fresh
  // id and a run count of 0.
  const save = async (rule: Rule & { isActive: boolean }, id?: string) => {
    // Merging over the old entry keeps what the given rule doesn't carry, such as its run count
    // and the time of its last run.
    if (id) setRules(rules.map((each) => (each.id === id ? { ...each, ...rule } : each)))
    else setRules([...rules, { ...rule, id: crypto.randomUUID(), runCount: 0 }])
  }
  // The data is there from the start, so the query is imitated by a plain object with no error and
  // a refetch that does nothing.
  return (
    <RuleList
      kinds={kinds}
      rules={{ data: rules, error: null, refetch: () => {} }}
      canEdit
      onSave={save}
      onSwitch={(rule, isActive) => save({ ...rule, isActive }, rule.id)}
      onRemove={({ id }) => setRules(rules.filter((rule) => rule.id !== id))}
    />
  )
}
