import { isObject } from '../read.ts'
import type { ValidationIssue } from './issue.ts'

/** A typed table of rates as currency codes with positive numbers; what is neither is left out. */
export function parseRateTable(table: unknown): Record<string, number> {
  if (!isObject(table)) return {}
  const rates = Object.entries(table).flatMap(([typed, value]): [string, number][] => {
    const currency = typed.trim().toUpperCase()
    const rate = typeof value === 'string' ? Number.parseFloat(value) : value
    const isRate = typeof rate === 'number' && Number.isFinite(rate) && rate > 0
    return currency && isRate ? [[currency, rate]] : []
  })
  return Object.fromEntries(rates)
}

export function validateFxRateInputs(
  pairs: readonly { currency: string; rate: number }[],
): (ValidationIssue & { currency?: string })[] {
  if (pairs.length === 0) return [{ code: 'empty', message: 'Add at least one FX rate.' }]
  const seen = new Set<string>()
  return pairs.flatMap(({ currency: typed, rate }) => {
    const currency = typed.trim().toUpperCase()
    if (!/^[A-Z]{3}$/.test(currency)) {
      const message = `"${typed}" is not a valid 3-letter ISO currency code.`
      return [{ code: 'invalid_currency', message, currency }]
    }
    const issues = []
    if (!(Number.isFinite(rate) && rate > 0)) {
      const message = `${currency}: rate must be a positive number.`
      issues.push({ code: 'non_positive_rate', message, currency })
    }
    if (seen.has(currency)) {
      const message = `${currency} appears more than once.`
      issues.push({ code: 'duplicate_currency', message, currency })
    }
    seen.add(currency)
    return issues
  })
}
