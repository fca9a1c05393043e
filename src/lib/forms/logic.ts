import { matchesFilter } from '../databases/filters.ts'
import { phoneText } from '../phone/phone.ts'
import { isObject, readList, readText } from '../read.ts'
import { keysOf, optionEntries } from './entries.ts'
import { type Answers, type FormQuestion, isLayoutOnly } from './form.ts'
import { isAnswerEmpty, otherMark } from './validateAnswer.ts'

export interface LogicCondition {
  questionId: string
  operator: string
  /** As typed. */
  value: string
}

export interface LogicRule {
  id: string
  matchType: 'all' | 'any'
  conditions: LogicCondition[]
  /** Passes over one question, or over all up to the one that people are led to. */
  action: 'skip' | 'jump'
  targetId: string
}

export const readRules = (stored: unknown): LogicRule[] =>
  readList(isObject(stored) ? stored.rules : undefined).flatMap((rule) =>
    isObject(rule) && typeof rule.id === 'string'
      ? {
          id: rule.id,
          matchType: rule.matchType === 'all' ? 'all' : 'any',
          action: rule.action === 'skip' ? 'skip' : 'jump',
          targetId: readText(rule.targetId, ''),
          conditions: readList(rule.conditions).flatMap((condition) =>
            isObject(condition)
              ? {
                  questionId: readText(condition.questionId, ''),
                  operator: readText(condition.operator, ''),
                  value: readText(condition.value, ''),
                }
              : [],
          ),
        }
      : [],
  )

/**
 * The rules once options of a question were worded anew: a condition that named one still does. Nothing where no rule
 * changes.
 */
export function rulesWith(
  rules: readonly LogicRule[],
  before: FormQuestion,
  after: FormQuestion,
): LogicRule[] | undefined {
  const [former, own] = [optionEntries(before), optionEntries(after)]
  const keys = keysOf(own)
  const names = new Map(
    keysOf(former).map((key, i) => [former.texts[i], own.texts[keys.indexOf(key)]]),
  )
  let isChanged = false
  const next = rules.map((rule) => ({
    ...rule,
    conditions: rule.conditions.map((condition) => {
      const value = condition.questionId === after.id ? names.get(condition.value) : undefined
      if (value === undefined || value === condition.value) return condition
      isChanged = true
      return { ...condition, value }
    }),
  }))
  return isChanged ? next : undefined
}

/** What "Other" is called in a condition, whatever was typed beside it. */
export const otherWord = 'Other'

/** An answer as conditions compare it. */
function compared(answer: unknown): unknown {
  if (answer === otherMark) return otherWord
  if (!isObject(answer)) return answer
  return 'number' in answer
    ? phoneText(answer)
    : Object.values(answer).map((part) => (isObject(part) ? phoneText(part) : part))
}

function holds(condition: LogicCondition, question: FormQuestion, answer: unknown): boolean {
  const { operator, value } = condition
  const isEmpty = isAnswerEmpty(answer, question.type, question.validation)
  if (operator === 'is_empty') return isEmpty
  if (operator === 'is_not_empty') return !isEmpty
  return matchesFilter(isEmpty ? undefined : compared(answer), { operator, value })
}

/** Why a rule does nothing, once questions were deleted or moved. */
export function whyIdle(
  { conditions, matchType, targetId }: LogicRule,
  questions: readonly Pick<FormQuestion, 'id'>[],
): 'gone' | 'late' | undefined {
  const placeOf = (wanted: string) => questions.findIndex(({ id }) => id === wanted)
  const places = conditions.map(({ questionId }) => placeOf(questionId))
  // A condition on a question that is gone can't hold any more, and the others of "any" still can.
  const isMet = matchType === 'all' ? places.every(isPlace) : places.some(isPlace)
  const target = placeOf(targetId)
  if (!isMet || target < 0) return 'gone'
  return target > Math.max(...places) ? undefined : 'late'
}

const isPlace = (place: number) => place >= 0

/**
 * The questions that somebody with these answers comes to, in their order. Rules lead forward alone: each is asked once its
 * last condition has been answered, and what was passed over counts as empty from then on.
 */
export function pathThrough(
  questions: readonly FormQuestion[],
  rules: readonly LogicRule[],
  answers: Answers,
): FormQuestion[] {
  const placeOf = new Map(questions.map(({ id }, place) => [id, place]))
  const asked = rules.flatMap((rule) => {
    if (whyIdle(rule, questions)) return []
    const places = rule.conditions.flatMap(({ questionId }) => placeOf.get(questionId) ?? [])
    return { ...rule, last: Math.max(...places), target: placeOf.get(rule.targetId)! }
  })
  const passed = new Set<number>()
  const path: FormQuestion[] = []
  for (const [place, question] of questions.entries()) {
    if (!passed.has(place)) {
      path.push(question)
      // Whoever is thanked has reached the end.
      if (question.type === 'thankyou') return path
    }
    for (const { conditions, matchType, action, last, target } of asked) {
      if (last !== place) continue
      const test = (condition: LogicCondition) => {
        const at = placeOf.get(condition.questionId)
        if (at === undefined) return false
        const answer = passed.has(at) ? undefined : answers[condition.questionId]
        return holds(condition, questions[at]!, answer)
      }
      if (!(matchType === 'all' ? conditions.every(test) : conditions.some(test))) continue
      const from = action === 'skip' ? target : place + 1
      const to = action === 'skip' ? target : target - 1
      for (let skipped = from; skipped <= to; skipped += 1) passed.add(skipped)
    }
  }
  return path
}

/** Those that can be answered. */
export const answerable = (questions: readonly FormQuestion[]): FormQuestion[] =>
  questions.filter(({ type }) => !isLayoutOnly(type))
