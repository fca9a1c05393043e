import { readList, readObject } from '../read.ts'
import { matchesRuleCondition, type RuledTxn } from './bankRules.ts'

/** A rule of the banking defaults: one test, and the account that it suggests. */
export interface SimpleRule {
  field: string
  operator: string
  value: string
  account_id: string
}

export const readSimpleRules = (stored: unknown): SimpleRule[] =>
  readList(stored)
    .map((rule) => readObject(rule) as unknown as SimpleRule)
    .filter(({ account_id, value }) => account_id && String(value ?? '').trim())

/** The lines by the account that the first rule to hold suggests for them. */
export function suggestAccounts(
  rules: readonly SimpleRule[],
  lines: readonly RuledTxn[],
): Map<string, string[]> {
  const suggested = new Map<string, string[]>()
  for (const line of lines) {
    const rule = rules.find(({ field, operator, value }) =>
      matchesRuleCondition(
        // Banks name whom one dealt with in the description.
        { field: field === 'amount' ? field : 'description', op: operator, value: value.trim() },
        line,
      ),
    )
    if (!rule) continue
    const ids = suggested.get(rule.account_id) ?? []
    suggested.set(rule.account_id, [...ids, line.id])
  }
  return suggested
}
