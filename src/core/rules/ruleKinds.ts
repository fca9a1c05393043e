import type { ReactNode } from 'react'
import type { Json, TableName } from '#core/data/client.ts'
import { type ConditionField, needsNoValue } from '#core/filters/conditionFields.ts'
import type { Icon } from '#core/ui/icon.ts'
import type { RecordCondition } from '#lib/databases/recordFilters.ts'
import type { ActStep, Rule, RuleSettings, RuleStep } from '#lib/rules/ruleSteps.ts'

/** What people fill in or choose for an event or an action. */
export interface RuleSetting {
  key: string
  label: string
  /** A line of text unless told otherwise. A "flag" is there, with its value, or not. */
  kind?: 'text' | 'long' | 'number' | 'choice' | 'flag'
  choices?: readonly { value: Json; label: string }[]
  /** What a ticked flag stores, if not true. */
  value?: Json
  /** Left open, it may be anything. Settings of events always may. */
  isOptional?: boolean
  /** What counts until somebody chooses. */
  initial?: Json
  placeholder?: string
  help?: string
  /** The largest number. */
  most?: number
  /** At the right end of the label's line: words to put in, say. */
  aside?: (props: { value: unknown; onChange: (value: unknown) => void }) => ReactNode
  /** A control of its own. */
  input?: (props: { value: unknown; onChange: (value: unknown) => void }) => ReactNode
}

export interface RuleChoice {
  /** "Contract signed", "Add a tag". */
  label: string
  /** A line icon, or an emoji. */
  icon?: Icon | string
  settings?: readonly RuleSetting[]
}

/** All that an app says of its rules. The database knows events and actions by the same keys. */
export interface RuleKinds {
  /** As in `app.open_rules`. */
  app: string
  /** What the rules act on: "contract". */
  noun: string
  /** What such a rule is called here, and what people should know of it. */
  called?: { one: string; about: string }
  events: Readonly<Record<string, RuleChoice>>
  /** What a rule can ask of a record. Without any, it acts on all. */
  fields?: readonly ConditionField[]
  actions: Readonly<Record<string, RuleChoice>>
  /**
   * What an older app's own table or runner doesn't know: a description, conditions of which any may hold, waiting and
   * questions, a second action.
   */
  lacks?: readonly ('description' | 'any' | 'waiting' | 'second')[]
  /** Ready-made rules. Whoever takes one gets it switched off. */
  samples?: readonly Partial<Rule>[]
  /** Where the log finds the names of records. */
  records?: { table: TableName; name: string }
}

/** A rule as it stands in a list. */
export interface ListedRule extends Rule {
  id: string
  isActive: boolean
  runCount?: number
  lastRunAt?: string | null
  /** Why it stopped when it ran last. */
  problem?: string | null
}

/** What a setting holds before anybody touches it. */
const initialOf = (settings: readonly RuleSetting[] = []): RuleSettings =>
  Object.fromEntries(
    settings.flatMap(({ key, initial }) => (initial === undefined ? [] : [[key, initial]])),
  )

export const chosen = (choices: Readonly<Record<string, RuleChoice>>, key: string) => ({
  key,
  settings: initialOf(choices[key]?.settings),
})

export function newStep(kinds: RuleKinds, kind: RuleStep['kind']): RuleStep {
  const id = crypto.randomUUID()
  if (kind === 'wait') return { kind, id, days: 1, hours: 0 }
  if (kind === 'ask') return { kind, id, logic: 'and', conditions: [], yes: [], no: [] }
  return newAction(kinds)
}

export function newAction({ actions }: RuleKinds): ActStep {
  const { key, settings } = chosen(actions, Object.keys(actions)[0] ?? '')
  return { kind: 'act', id: crypto.randomUUID(), action: key, settings }
}

export function newRule(kinds: RuleKinds, given: Partial<Rule> = {}): Rule {
  const { key, settings } = chosen(kinds.events, given.event ?? Object.keys(kinds.events)[0] ?? '')
  return {
    name: '',
    description: '',
    event: key,
    eventSettings: settings,
    filter: { logic: 'and', conditions: [] },
    steps: [newStep(kinds, 'act')],
    ...given,
  }
}

/** "Contract signed → Add a tag, and 2 more steps" */
export function ruleSummary({ events, actions }: RuleKinds, { event, steps }: Rule): string {
  const first = steps[0]
  const words = {
    act: (step: RuleStep) =>
      step.kind === 'act' ? (actions[step.action]?.label ?? step.action) : '',
    wait: waitWords,
    ask: () => 'Ask',
  }
  const more = steps.length - 1
  return `${events[event]?.label ?? event} → ${first ? words[first.kind](first) : 'nothing yet'}${
    more > 0 ? `, and ${more} more ${more === 1 ? 'step' : 'steps'}` : ''
  }`
}

function waitWords(step: RuleStep): string {
  if (step.kind !== 'wait') return ''
  const { days, hours } = step
  const parts = [
    days > 0 && `${days} ${days === 1 ? 'day' : 'days'}`,
    hours > 0 && `${hours} ${hours === 1 ? 'hour' : 'hours'}`,
  ].filter(Boolean)
  return `Wait ${parts.join(' and ') || 'no time'}`
}

const isOpen = (value: unknown) =>
  value === undefined ||
  value === null ||
  (typeof value === 'string' && !value.trim()) ||
  (Array.isArray(value) && value.length === 0)

const isUnfinished = ({ field, operator, value }: RecordCondition) =>
  !field || !operator || (!needsNoValue(operator) && isOpen(value))

/** What a rule still lacks before it can act, if anything. */
export function missingIn(kinds: RuleKinds, { filter, steps }: Rule) {
  return {
    filter: filter.conditions.some(isUnfinished) ? 'Complete the condition.' : undefined,
    steps: steps.length === 0 ? 'Add at least one step.' : missingInSteps(kinds, steps),
  }
}

export function missingInSteps(kinds: RuleKinds, steps: readonly RuleStep[]): string | undefined {
  for (const step of steps) {
    if (step.kind === 'ask') {
      if (step.conditions.length === 0 || step.conditions.some(isUnfinished)) {
        return 'Complete the condition of each question.'
      }
      const below = missingInSteps(kinds, [...step.yes, ...step.no])
      if (below) return below
    }
    if (step.kind !== 'act') continue
    const action = kinds.actions[step.action]
    if (!action) return 'Choose what the step does.'
    const open = action.settings?.find(
      ({ key, kind, isOptional, initial }) =>
        !isOptional && kind !== 'flag' && isOpen(step.settings[key] ?? initial),
    )
    if (open) return `“${action.label}” lacks something: ${open.label}.`
  }
  return undefined
}
