import type { RichDocument } from '#lib/richText/document.ts'
import { readFinite } from './formatValue.ts'
import type { Values } from './resolveVariables.ts'
import { collectVariableKeys } from './resolveVariables.ts'
import type { TemplateVariable, VariableRegistry, VariableRules } from './variable.ts'

export interface TemplateVariableIssue {
  key: string
  severity: 'error'
  message: string
}

export interface TemplateContextValidation {
  ok: boolean
  missing: string[]
  invalid: string[]
  issues: TemplateVariableIssue[]
}

/** A text of this length is enough for any code or number that a pattern describes. */
const longestMatched = 500

/** In how many ways a part of a pattern can be read that begins with one of these signs. */
function waysOf(rest: string): number {
  if (rest.startsWith('?')) return 2
  const [, least, comma, most] = /^\{(\d*)(,?)(\d*)\}/.exec(rest) ?? []
  if (least && !comma) return 1
  return Math.min(longestMatched, Number(most || longestMatched) - Number(least || 0) + 1)
}

/** Three parts of any length are read within a second on the longest text; of a fourth nobody sees the end. */
const mostWays = 2e10

/**
 * Whether a pattern ends soon on any text. A group that repeats and can be read in several ways takes longer than
 * anybody waits, and so do many such parts in a row. Templates come from strangers.
 */
export function isQuickPattern(source: string): boolean {
  if (source.length > 300) return false
  /** For each open group, whether something in it may repeat or differ, and between how many texts it chooses. */
  const groups = [{ varies: false, choices: 1 }]
  // Without "^" it may begin anywhere.
  let ways = source.startsWith('^') ? 1 : longestMatched
  const count = (each: number) => {
    // Doubled, since a few long parts end sooner than many short ones.
    if (each > 1) ways *= each * 2
  }
  const plain = source.replace(/\\./g, '.').replace(/\[[^\]]*\]/g, '.')
  for (const [i, sign] of [...plain].entries()) {
    const group = groups.at(-1)!
    if (sign === '(') groups.push({ varies: false, choices: 1 })
    else if (sign === ')') {
      groups.pop()
      const outer = groups.at(-1)
      if (!outer || (group.varies && /^[*+{]/.test(plain.slice(i + 1)))) return false
      outer.varies ||= group.varies
      count(group.choices)
    } else if (sign === '|') {
      group.varies = true
      group.choices += 1
    } else if (/[*+?{]/.test(sign) && plain[i - 1] !== '(') {
      const each = waysOf(plain.slice(i))
      group.varies ||= each > 1
      count(each)
    }
  }
  return ways <= mostWays
}

function fitsPattern(text: string, pattern: string): boolean {
  if (!isQuickPattern(pattern)) return true
  try {
    return new RegExp(pattern).test(text.slice(0, longestMatched))
  } catch {
    // Whoever wrote it meant something; what, nobody knows.
    return true
  }
}

/** What is wrong with one value, or nothing. */
export function validateVariableValue(
  variable: TemplateVariable,
  value: unknown,
): TemplateVariableIssue | undefined {
  const { key, label, variable_type: kind, validation, enum_options: options } = variable
  const reason = validation && faultOf(kind, value, validation, options)
  return reason ? { key, severity: 'error', message: `${label} ${reason}` } : undefined
}

function faultOf(
  kind: TemplateVariable['variable_type'],
  value: unknown,
  { min, max, minLength, maxLength, pattern }: VariableRules,
  options: TemplateVariable['enum_options'],
): string | undefined {
  const text = String(value ?? '')
  if (kind === 'number' || kind === 'percent') {
    const number = text.trim() === '' ? 0 : readFinite(value)
    if (number === undefined) return 'must be a number'
    if (typeof min === 'number' && number < min) return `must be ≥ ${min}`
    if (typeof max === 'number' && number > max) return `must be ≤ ${max}`
  }
  if (kind === 'string' || kind === 'text' || kind === 'email' || kind === 'url') {
    if (typeof minLength === 'number' && text.length < minLength) return 'is too short'
    if (typeof maxLength === 'number' && text.length > maxLength) return 'is too long'
    if (pattern && !fitsPattern(text, pattern)) return 'format is invalid'
  }
  if (kind === 'email' && text && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)) {
    return 'must be a valid email'
  }
  if (kind === 'enum' && options && text && !options.some((option) => option.value === text)) {
    return `must be one of: ${options.map((option) => option.value).join(', ')}`
  }
  return undefined
}

/** Whether a document can be made with these values. */
export function validateTemplateContext(
  body: RichDocument,
  registry: VariableRegistry,
  values: Values,
  required: readonly string[] = [],
): TemplateContextValidation {
  const missing: string[] = []
  const invalid: string[] = []
  const issues: TemplateVariableIssue[] = []
  for (const key of new Set([...collectVariableKeys(body), ...required])) {
    const variable = Object.hasOwn(registry, key) ? registry[key] : undefined
    const value = Object.hasOwn(values, key) ? values[key] : variable?.default_value
    const isEmpty = value === null || value === undefined || value === ''
    if (isEmpty) {
      if (!(variable?.validation?.required ?? required.includes(key))) continue
      missing.push(key)
      issues.push({ key, severity: 'error', message: `${variable?.label || key} is required` })
      continue
    }
    const issue = variable && validateVariableValue(variable, value)
    if (!issue) continue
    invalid.push(key)
    issues.push(issue)
  }
  return { ok: issues.length === 0, missing, invalid, issues }
}
