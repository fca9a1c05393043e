import { type RichNode, textAttribute } from '#lib/richText/document.ts'
import { type FormatOptions, formatVariableValue } from './formatValue.ts'
import { isVariable, keyPattern, type VariableRegistry } from './variable.ts'

/** A field where it stands in a text. */
export interface Placeholder {
  /** What stands for it, such as "{{company_name}}". */
  raw: string
  key: string
  format?: string | null
  start: number
  end: number
}

export interface PlaceholderResult {
  key: string
  raw?: unknown
  formatted: string
  ok: boolean
  reason?: 'missing-value' | 'unknown-variable'
}

export type Values = Readonly<Record<string, unknown>>

type Formats = Omit<FormatOptions, 'formatHint'>

export interface ResolveOptions extends Formats {
  /** Fields without a value stay as they are written; otherwise their key stands in brackets. */
  keepUnresolved?: boolean
}

const written = new RegExp(String.raw`\{\{\s*(${keyPattern})\s*(?::\s*([^{}]+?)\s*)?\}\}`, 'gu')

/** Fields that are written as text: "{{ company_name }}", or "{{closing_date:date:long}}". */
export function findPlaceholders(text: string): Placeholder[] {
  return [...text.matchAll(written)].map((match) => ({
    raw: match[0],
    key: match[1] ?? '',
    format: match[2],
    start: match.index,
    end: match.index + match[0].length,
  }))
}

export function resolvePlaceholder(
  placeholder: Placeholder,
  registry: VariableRegistry,
  values: Values,
  options: Formats & { missing?: (placeholder: Placeholder) => string } = {},
): PlaceholderResult {
  const { key, raw, format } = placeholder
  const definition = Object.hasOwn(registry, key) ? registry[key] : undefined
  // An empty value was emptied by someone, and is no reason to print the default.
  const value = Object.hasOwn(values, key) ? values[key] : definition?.default_value
  if (value === null || value === undefined || value === '') {
    return {
      key,
      formatted: options.missing?.(placeholder) ?? raw,
      ok: false,
      reason: definition ? 'missing-value' : 'unknown-variable',
    }
  }
  const formatted = formatVariableValue(definition, value, { ...options, formatHint: format })
  return { key, raw: value, formatted, ok: true }
}

/** A copy of a document with values in place of its fields. */
export function resolveVariableNodes(
  node: RichNode,
  registry: VariableRegistry,
  values: Values,
  options: ResolveOptions = {},
): RichNode {
  const { keepUnresolved = false, ...formats } = options
  const write = (placeholder: Placeholder) =>
    resolvePlaceholder(placeholder, registry, values, {
      ...formats,
      missing: ({ raw, key }) => (keepUnresolved ? raw : `[${key}]`),
    }).formatted

  const resolve = (each: RichNode): RichNode => {
    if (isVariable(each)) {
      const key = textAttribute(each, 'key') ?? ''
      const format = textAttribute(each, 'format')
      const text = write({ raw: `{{${key}}}`, key, format, start: 0, end: 0 })
      return { type: 'text', text, ...(each.marks && { marks: each.marks }) }
    }
    if (each.type === 'text' && each.text?.includes('{{')) {
      return { ...each, text: replacePlaceholders(each.text, write) }
    }
    return each.content ? { ...each, content: each.content.map(resolve) } : { ...each }
  }
  return resolve(node)
}

function replacePlaceholders(text: string, write: (placeholder: Placeholder) => string): string {
  let end = 0
  const parts = findPlaceholders(text).map((placeholder) => {
    const before = text.slice(end, placeholder.start)
    end = placeholder.end
    return before + write(placeholder)
  })
  return parts.join('') + text.slice(end)
}

/** Where a document names a field, and in which form it wants it there. */
export type FieldPlace = Pick<Placeholder, 'key' | 'format'>

/** Every place where a document names a field, in order. */
export function fieldPlaces(node: RichNode): FieldPlace[] {
  const key = isVariable(node) && textAttribute(node, 'key')
  return [
    ...(key ? [{ key, format: textAttribute(node, 'format') }] : []),
    ...(node.type === 'text' ? findPlaceholders(node.text ?? '') : []),
    ...(node.content ?? []).flatMap(fieldPlaces),
  ]
}

/** The fields that a document uses, each once, in the order in which they appear. */
export const collectVariableKeys = (document: RichNode): string[] => [
  ...new Set(fieldPlaces(document).map(({ key }) => key)),
]
