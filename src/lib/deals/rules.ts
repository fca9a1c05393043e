/**
 * What the CRM does by itself when something happens to a deal. The editor offers what stands here, and the runner
 * (`ruleSteps.ts`, `dealwright_settle_run`) does it, so that nothing can be chosen that doesn't happen.
 */

export const ruleTriggers = [
  { value: 'deal_created', label: 'Deal Created' },
  { value: 'stage_changed', label: 'Stage Changed' },
  { value: 'deal_won', label: 'Deal Won' },
  { value: 'deal_lost', label: 'Deal Lost' },
] as const
export type RuleTrigger = (typeof ruleTriggers)[number]['value']

export const ruleActions = [
  { value: 'send_notification', label: 'Send Notification' },
  { value: 'change_label', label: 'Add Label' },
  { value: 'change_priority', label: 'Change Priority' },
  { value: 'move_to_stage', label: 'Move to Stage' },
  { value: 'log_activity', label: 'Log Activity' },
  { value: 'send_email', label: 'Send Email' },
] as const
export type RuleActionType = (typeof ruleActions)[number]['value']

export interface ConditionField {
  value: string
  label: string
  kind: 'number' | 'text' | 'priority' | 'stage' | 'labels'
}

export const conditionFields: readonly ConditionField[] = [
  { value: 'value', label: 'Value', kind: 'number' },
  { value: 'probability', label: 'Probability', kind: 'number' },
  { value: 'priority', label: 'Priority', kind: 'priority' },
  { value: 'stage', label: 'Stage', kind: 'stage' },
  { value: 'labels', label: 'Labels', kind: 'labels' },
  { value: 'companyName', label: 'Company', kind: 'text' },
  { value: 'title', label: 'Title', kind: 'text' },
  { value: 'contactEmail', label: 'Contact email', kind: 'text' },
]

/** Those that make sense for a field, each known to the filters of all apps. */
export const operatorsOf: Record<ConditionField['kind'], readonly string[]> = {
  number: ['greater_than', 'less_than', 'equals'],
  text: ['contains', 'not_contains', 'equals', 'is_set', 'is_not_set'],
  priority: ['equals', 'not_equals'],
  stage: ['equals', 'not_equals'],
  labels: ['contains', 'not_contains'],
}

export const hasNoValue = (operator: string): boolean => /^is_(not_)?set$/.test(operator)

export interface RuleCondition {
  field: string
  operator: string
  value: string
  /** Of an amount: it stays what it was when the workspace begins to count in another currency. */
  currency?: string
}

export interface RuleAction {
  type: string
  config: Record<string, unknown>
}

export interface WorkflowStep {
  id: string
  type: 'action' | 'wait' | 'condition'
  actionType?: string
  config?: Record<string, unknown>
  delayDays?: number
  delayHours?: number
  condition?: RuleCondition
  trueBranch?: WorkflowStep[]
  falseBranch?: WorkflowStep[]
}

export interface AutomationRule {
  id: string
  name: string
  enabled: boolean
  trigger: string
  conditions: RuleCondition[]
  actions: RuleAction[]
  workflowSteps?: WorkflowStep[]
}

/** "greater than": the first underscore alone becomes a blank. */
export const operatorText = (operator: string): string => operator.replace('_', ' ')

const count = (number: number, word: string) => `${number} ${word}${number === 1 ? '' : 's'}`

/** "Deal Won → 3 steps · ran 5×" */
export function ruleSummary(rule: AutomationRule, triggerCount = 0): string {
  const trigger = ruleTriggers.find(({ value }) => value === rule.trigger)?.label ?? rule.trigger
  const body = rule.workflowSteps?.length
    ? count(rule.workflowSteps.length, 'step')
    : count(rule.actions.length, 'action')
  return `${trigger} → ${body}${triggerCount > 0 ? ` · ran ${triggerCount}×` : ''}`
}

/** "Wait 1 day", "Wait 2d 5h". */
export function waitText({ delayDays = 0, delayHours = 0 }: WorkflowStep): string {
  if (delayDays > 0 && delayHours > 0) return `Wait ${delayDays}d ${delayHours}h`
  return `Wait ${delayDays > 0 ? count(delayDays, 'day') : count(delayHours, 'hour')}`
}

export const conditionText = ({ field, operator, value, currency }: RuleCondition): string =>
  [field, operatorText(operator), value, currency].filter(Boolean).join(' ')

interface Named {
  id: string
  name: string
}

/** What an action does, behind its label: ': "Call them"'. */
export function actionDetail(
  { actionType = '', config = {} }: Pick<WorkflowStep, 'actionType' | 'config'>,
  stages: readonly Named[],
): string {
  const text = (key: string) => (typeof config[key] === 'string' ? (config[key] as string) : '')
  switch (actionType) {
    case 'send_notification':
      return `: "${text('message').slice(0, 40)}"`
    case 'change_label':
      return `: ${text('label') || '—'}`
    case 'change_priority':
      return `: ${text('priority') || '—'}`
    case 'move_to_stage':
      return `: ${stages.find(({ id }) => id === config.stageId)?.name ?? '?'}`
    case 'log_activity':
      return `: ${text('title') || 'Activity'}`
    case 'send_email':
      return `: ${text('subject') || '—'}`
    default:
      return ''
  }
}

/** Why a rule can't be switched on yet: a step that lacks what it needs would stop it each time. */
export function ruleProblem({
  name,
  trigger,
  actions,
  workflowSteps = [],
}: AutomationRule): string | undefined {
  if (!name.trim()) return 'Give the rule a name.'
  if (!ruleTriggers.some(({ value }) => value === trigger)) return 'Choose when it begins.'
  const steps = workflowSteps.length
    ? workflowSteps
    : actions.map(({ type, config }, i): WorkflowStep => {
        return { id: String(i), type: 'action', actionType: type, config }
      })
  if (steps.length === 0) return 'Add at least one step.'
  return stepsProblem(steps)
}

const needed: Record<string, readonly [key: string, problem: string][]> = {
  send_notification: [['message', 'Say what the notification tells.']],
  change_label: [['label', 'Choose the label.']],
  change_priority: [['priority', 'Choose the priority.']],
  move_to_stage: [['stageId', 'Choose the stage to move to.']],
  log_activity: [['title', 'Name the activity.']],
  send_email: [
    ['subject', 'The e-mail lacks a subject.'],
    ['body', 'The e-mail lacks its text.'],
  ],
}

function stepsProblem(steps: readonly WorkflowStep[]): string | undefined {
  for (const { type, actionType = '', config = {}, condition, ...branches } of steps) {
    if (type === 'action') {
      if (!needed[actionType]) return 'Choose what the step does.'
      const missing = needed[actionType].find(([key]) => !String(config[key] ?? '').trim())
      if (missing) return missing[1]
    }
    if (type === 'condition') {
      const isOpen = !condition?.field || !condition.operator
      if (isOpen || (!condition.value && !hasNoValue(condition.operator))) {
        return 'Complete the condition.'
      }
      const below = stepsProblem([...(branches.trueBranch ?? []), ...(branches.falseBranch ?? [])])
      if (below) return below
    }
  }
  return undefined
}
