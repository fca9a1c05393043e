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

export interface RuleCondition {
  field: string
  operator: string
  value: string
  /** The upper bound of "between". */
  value2?: unknown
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
  /** All of them hold, or any. Older steps have a single condition. */
  logic?: 'and' | 'or'
  conditions?: RuleCondition[]
  condition?: RuleCondition
  trueBranch?: WorkflowStep[]
  falseBranch?: WorkflowStep[]
}

export interface AutomationRule {
  id: string
  name: string
  enabled: boolean
  trigger: string
  logic?: 'and' | 'or'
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

export const conditionsOf = ({
  conditions,
  condition,
}: Pick<WorkflowStep, 'conditions' | 'condition'>): RuleCondition[] =>
  conditions ?? (condition ? [condition] : [])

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
