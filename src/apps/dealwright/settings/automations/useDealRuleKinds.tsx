/*
 * Describes to the general rule editor what deal rules offer, and translates rules between their
 * stored form and the one it edits. `useDealRuleKinds` gathers events, actions and fields, with
 * stages and currency from the CRM. `openedRule` and `storedRule` are the two directions, each
 * walking the nested branches recursively. What one of them learns to carry, the other has to
 * carry as well, or it is lost on saving.
 */
import type { RuleChoice, RuleKinds, RuleSetting } from '#core/rules/ruleKinds.ts'
import type { RecordCondition } from '#lib/databases/recordFilters.ts'
import { dealLabels } from '#lib/deals/board.ts'
import { priorities } from '#lib/deals/deal.ts'
import {
  type AutomationRule,
  conditionsOf,
  ruleActions,
  ruleTriggers,
  type WorkflowStep,
} from '#lib/deals/rules.ts'
import type { Rule, RuleStep } from '#lib/rules/ruleSteps.ts'
import { capitalize } from '#lib/text.ts'
import { useCrm } from '../../records/crm.ts'
import { InsertVariableMenu } from '../InsertVariableMenu.tsx'
import { actionLook, triggerLook } from './looks.ts'

const labels = dealLabels.map(({ key, label }) => ({ value: key as string, label }))
const ranks = priorities.map((each) => ({ value: each as string, label: capitalize(each) }))

/** What the rules of the CRM can wait for, ask and do. */
export function useDealRuleKinds(): RuleKinds {
  // An action moves a deal to a stage by id and offers `stages`. A condition compares the name and
  // offers `allStages`, where a name may occur more than once; the `Set` below leaves each name
  // one option.
  const { stages, allStages, settings } = useCrm()
  // Keyed by the value of the action. The keys of the settings are the names under which they are
  // stored in `config`.
  const actionSettings: Record<string, RuleSetting[]> = {
    send_notification: [
      { key: 'message', label: 'Message', placeholder: 'Notification message...' },
    ],
    change_label: [
      {
        key: 'label',
        label: 'Label',
        kind: 'choice',
        choices: labels,
        placeholder: 'Select label...',
      },
    ],
    change_priority: [
      {
        key: 'priority',
        label: 'Priority',
        kind: 'choice',
        choices: ranks,
        placeholder: 'Select priority...',
      },
    ],
    move_to_stage: [
      {
        key: 'stageId',
        label: 'Stage',
        kind: 'choice',
        choices: stages.map(({ id, name }) => ({ value: id, label: name })),
        placeholder: 'Select stage...',
      },
    ],
    log_activity: [{ key: 'title', label: 'Title', placeholder: 'Activity title...' }],
    send_email: [
      { key: 'subject', label: 'Subject' },
      {
        key: 'body',
        label: 'Text',
        kind: 'long',
        placeholder: 'To the deal’s contact, in your name...',
        aside: ({ value, onChange }) => (
          <InsertVariableMenu onInsert={(key) => onChange(`${value ?? ''}${key}`)} />
        ),
      },
    ],
  }
  const events = ruleTriggers.map(({ value }): [string, RuleChoice] => [value, triggerLook(value)])
  // An action without an entry above gets no settings, but can still be chosen.
  const actions = ruleActions.map(({ value }): [string, RuleChoice] => [
    value,
    { ...actionLook(value), settings: actionSettings[value] },
  ])
  return {
    app: 'dealwright',
    noun: 'deal',
    lacks: ['description'],
    events: Object.fromEntries(events),
    actions: Object.fromEntries(actions),
    fields: [
      { value: 'value', label: 'Value', type: 'money', currency: settings.currency },
      { value: 'probability', label: 'Probability', type: 'number' },
      { value: 'priority', label: 'Priority', type: 'select', options: ranks },
      {
        value: 'stage',
        label: 'Stage',
        type: 'select',
        options: [...new Set(allStages.map(({ name }) => name))].map((name) => ({
          value: name,
          label: name,
        })),
      },
      { value: 'labels', label: 'Labels', type: 'list', options: labels },
      { value: 'companyName', label: 'Company', type: 'text' },
      { value: 'title', label: 'Title', type: 'text' },
      { value: 'contactEmail', label: 'Contact email', type: 'text' },
    ],
  }
}

/**
 * Returns a list so that a step of unknown type can vanish through `flatMap`, in the branches too.
 * A condition may hold a single `condition` or a list of `conditions`, and is read through
 * `conditionsOf`; without a stored logic it counts as `and`.
 */
const stepOf = (stored: WorkflowStep): RuleStep[] => {
  const { id, type, actionType = '', config = {}, delayDays = 0, delayHours = 0 } = stored
  if (type === 'action') return [{ kind: 'act', id, action: actionType, settings: config }]
  if (type === 'wait') return [{ kind: 'wait', id, days: delayDays, hours: delayHours }]
  if (type !== 'condition') return []
  return [
    {
      kind: 'ask',
      id,
      logic: stored.logic ?? 'and',
      conditions: conditionsOf(stored),
      yes: (stored.trueBranch ?? []).flatMap(stepOf),
      no: (stored.falseBranch ?? []).flatMap(stepOf),
    },
  ]
}

/** A stored rule as it is edited. One that lists its actions is opened as steps. */
export const openedRule = (rule: AutomationRule): Rule => ({
  name: rule.name,
  description: '',
  event: rule.trigger,
  eventSettings: {},
  filter: { logic: rule.logic ?? 'and', conditions: rule.conditions },
  steps: rule.workflowSteps?.length
    ? rule.workflowSteps.flatMap(stepOf)
    : rule.actions.map(({ type, config }, i) => ({
        kind: 'act',
        id: String(i),
        action: type,
        settings: config,
      })),
})

/**
 * Values are stored as text: 5 becomes '5', and a missing value the empty text.
 */
const storedConditions = (conditions: readonly RecordCondition[]) =>
  conditions.map((condition) => ({ ...condition, value: String(condition.value ?? '') }))

/**
 * The reverse of `stepOf`. Conditions are written as a list with their logic, and step ids are
 * kept.
 */
const storedStep = (step: RuleStep): WorkflowStep => {
  const { id } = step
  if (step.kind === 'wait') {
    return { id, type: 'wait', delayDays: step.days, delayHours: step.hours }
  }
  if (step.kind === 'act') {
    // The editor asks for a title only, so the type of the activity is added here on each save.
    const config = { ...step.settings, ...(step.action === 'log_activity' && { type: 'note' }) }
    return { id, type: 'action', actionType: step.action, config }
  }
  return {
    id,
    type: 'condition',
    logic: step.logic,
    conditions: storedConditions(step.conditions),
    trueBranch: step.yes.map(storedStep),
    falseBranch: step.no.map(storedStep),
  }
}

/**
 * Writes steps only and empties `actions`. A rule that listed one action opens as a step with the
 * id '0' and is stored as a workflow of one step; were the old list kept, the rule would hold that
 * action twice. The id and the switch come from the former rule. A new one gets a random id and
 * starts switched on.
 */
export const storedRule = (
  { name, event, filter, steps }: Rule,
  former?: AutomationRule,
): AutomationRule => ({
  id: former?.id ?? crypto.randomUUID(),
  name,
  enabled: former?.enabled ?? true,
  trigger: event,
  logic: filter.logic,
  conditions: storedConditions(filter.conditions),
  actions: [],
  workflowSteps: steps.map(storedStep),
})
