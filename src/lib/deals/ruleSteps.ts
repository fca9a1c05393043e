/*
 * Turns stored rules and series of mails, read field by field because their shape can't be relied
 * on, into the nested steps the runner takes. `readRuleSteps` chooses the form: a series becomes
 * mails with waits before them, a workflow becomes a tree that branches at its conditions, and a
 * plain list of actions is the last resort. Conditions of the rule as a whole wrap all its steps
 * in one outer question. Ids come from a step's place, so moving a stored step changes its id.
 */
import type { RecordCondition } from '../databases/recordFilters.ts'
import { type JsonObject, readList, readNumber, readObject, readText } from '../read.ts'

/** A step of a rule, or of a series of mails, as the runner takes it. */
export interface RuleStep {
  id: string
  errorHandling?: string
  yes?: RuleStep[]
  no?: RuleStep[]
  do:
    | { type: 'wait'; milliseconds: number }
    | { type: 'condition'; logic: 'and' | 'or'; conditions: RecordCondition[] }
    | { type: 'mail'; subject: string; body: string }
    | { type: string; value: string }
}

const hour = 3_600_000
/**
 * Counted in hours, like the sum it caps: 87,840. A delay of 5,000 days, or 120,000 hours, is cut
 * to that.
 */
const longest = 10 * 366 * 24
/** A wait beyond all calendars would never be over, and nobody would hear of it. */
const waitOf = ({ delayDays, delayHours }: JsonObject) =>
  Math.min(readNumber(delayDays, 0) * 24 + readNumber(delayHours, 0), longest) * hour

/**
 * The wanted value is passed on as stored, of whatever type. `value2` and `currency` get no key at
 * all when absent.
 */
const conditionOf = (value: unknown): RecordCondition => {
  const { field, operator, value: wanted, value2, currency } = readObject(value)
  return {
    field: readText(field, ''),
    operator: readText(operator, ''),
    value: wanted,
    ...(value2 !== undefined && { value2 }),
    ...(typeof currency === 'string' && { currency }),
  }
}

const actionOf = (id: string, type: unknown, config: unknown): RuleStep => {
  const { message, label, priority, stageId, title, subject, body } = readObject(config)
  if (type === 'send_email') {
    const mail = { subject: readText(subject, ''), body: readText(body, '') }
    return { id, errorHandling: 'retry', do: { type: 'mail', ...mail } }
  }
  // The first text in this order wins, whatever the action's type, and an empty one counts as
  // found.
  const value = [message, label, priority, stageId, title].find((each) => typeof each === 'string')
  return { id, do: { type: readText(type, ''), value: readText(value, '') } }
}

/**
 * Anything but "or" means that all conditions must hold.
 */
const askOf = (logic: unknown, conditions: unknown) => ({
  type: 'condition' as const,
  logic: logic === 'or' ? ('or' as const) : ('and' as const),
  conditions: readList(conditions).map(conditionOf),
})

/** The first rate of a currency may still be on its way. */
const errorHandling = 'retry'

const stepsOf = (steps: unknown, prefix = ''): RuleStep[] =>
  readList(steps).map((stored, i): RuleStep => {
    const step = readObject(stored)
    // The path is in the id: the first step in the yes branch of step 2 is "2y1", so no two steps
    // of a tree share one.
    const id = `${prefix}${i + 1}`
    if (step.type === 'wait') return { id, do: { type: 'wait', milliseconds: waitOf(step) } }
    if (step.type !== 'condition') return actionOf(id, step.actionType, step.config)
    return {
      id,
      errorHandling,
      do: askOf(step.logic, step.conditions ?? [step.condition]),
      yes: stepsOf(step.trueBranch, `${id}y`),
      no: stepsOf(step.falseBranch, `${id}n`),
    }
  })

/** What a stored rule or series does, one step after the other. */
export function readRuleSteps(stored: unknown): RuleStep[] {
  const { workflowSteps, logic, conditions, actions, steps } = readObject(stored)
  // Being there is enough: even an empty series is read as a series, and never falls through to
  // the actions.
  if (steps !== undefined) {
    return readList(steps).flatMap((mail, i): RuleStep[] => {
      const { subject, body, ...delay } = readObject(mail)
      const milliseconds = waitOf(delay)
      // The second mail is "2" with or without a delay, and its wait is "2w". A delay of zero or
      // less adds no wait.
      return [
        ...(milliseconds > 0
          ? [{ id: `${i + 1}w`, do: { type: 'wait' as const, milliseconds } }]
          : []),
        {
          id: `${i + 1}`,
          errorHandling: 'retry',
          do: { type: 'mail', subject: readText(subject, ''), body: readText(body, '') },
        },
      ]
    })
  }
  const acts = readList(workflowSteps).length
    ? stepsOf(workflowSteps)
    : readList(actions).map((action, i) => {
        const { type, config } = readObject(action)
        return actionOf(`a${i + 1}`, type, config)
      })
  // Without conditions the steps stand at the top level. Otherwise they all move under "if", and a
  // "no" ends the rule with nothing done.
  const asked = askOf(logic, conditions)
  return asked.conditions.length
    ? [{ id: 'if', errorHandling, do: asked, yes: acts, no: [] }]
    : acts
}
