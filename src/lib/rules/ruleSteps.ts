import {
  type RecordCondition,
  type RecordConditionGroup,
  readRecordFilter,
} from '#lib/databases/recordFilters.ts'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'

/** What people chose for an event or an action, by the setting's key. */
export type RuleSettings = Readonly<Record<string, unknown>>

export interface ActStep {
  kind: 'act'
  id: string
  action: string
  settings: RuleSettings
}
interface WaitStep {
  kind: 'wait'
  id: string
  days: number
  hours: number
}
interface AskStep {
  kind: 'ask'
  id: string
  logic: 'and' | 'or'
  conditions: RecordCondition[]
  yes: RuleStep[]
  no: RuleStep[]
}

/** What a rule does, one after the other: it acts, waits, or asks about the record and goes one of two ways. */
export type RuleStep = ActStep | WaitStep | AskStep

/** When something happens to a record, if it meets the conditions, then these steps. */
export interface Rule {
  name: string
  description: string
  event: string
  eventSettings: RuleSettings
  filter: RecordConditionGroup
  steps: RuleStep[]
}

const longestWait = 3650

const wholeUpTo = (value: unknown, most: number) =>
  Math.min(most, Math.max(0, Math.trunc(readNumber(value, 0))))

export const readRuleSteps = (stored: unknown): RuleStep[] =>
  readList(stored).flatMap((each, i): RuleStep[] => {
    const step = readObject(each)
    const id = readText(step.id, '') || String(i)
    switch (step.kind) {
      case 'act':
        return [
          {
            kind: 'act',
            id,
            action: readText(step.action, ''),
            settings: readObject(step.settings),
          },
        ]
      case 'wait':
        return [
          {
            kind: 'wait',
            id,
            days: wholeUpTo(step.days, longestWait),
            hours: wholeUpTo(step.hours, 23),
          },
        ]
      case 'ask':
        return [
          {
            kind: 'ask',
            id,
            ...readRuleFilter(step),
            yes: readRuleSteps(step.yes),
            no: readRuleSteps(step.no),
          },
        ]
      default:
        return []
    }
  })

export const readRuleFilter = (stored: unknown): RecordConditionGroup =>
  readRecordFilter(stored).groups[0] ?? { logic: 'and', conditions: [] }
