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

/**
 * Whether a pattern ends soon on any text. A group that repeats and can be read in several ways takes longer than
 * anybody waits, and templates come from strangers.
 */
export function isQuickPattern(source: string): boolean {
  if (source.length > 300) return false
  /** For each open group, whether something in it may repeat or differ. */
  const groups = [false]
  const plain = source.replace(/\\./g, '.').replace(/\[[^\]]*\]/g, '.')
  for (const [i, sign] of [...plain].entries()) {
    if (sign === '(') groups.push(false)
    else if (sign === ')') {
      const varies = groups.pop() ?? false
      if (varies && /^[*+{]/.test(plain.slice(i + 1))) return false
      if (groups.length === 0) return false
      if (varies) groups[groups.length - 1] = true
    } else if (/[*+?{|]/.test(sign) && plain[i - 1] !== '(') groups[groups.length - 1] = true
  }
  return true
}

/** A text of this length is enough for any code or number that a pattern describes. */
const longestMatched = 500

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
