import { z } from 'zod'
import { type ExtractionFieldSpec, fieldsForKind } from '#lib/extraction/unifiedExtractionSchema.ts'
import type { OpenedDocument } from './readDocument.ts'

export const confidence = z.enum(['high', 'medium', 'low'])
const source = z.object({
  snippet: z.string().describe('The passage that states it, word for word'),
  page: z.number().nullish(),
})

function shapeOf({ type, description, choices }: ExtractionFieldSpec): z.ZodType {
  if (type === 'number')
    return z
      .number()
      .nullish()
      .describe(description ?? '')
  if (type === 'boolean') return z.boolean().nullish()
  if (type === 'array') return z.array(z.string()).nullish()
  if (type === 'date') return z.string().nullish().describe('yyyy-mm-dd')
  const text = choices ? z.enum(choices as [string, ...string[]]) : z.string()
  return text.nullish().describe(description ?? '')
}

/** The fields of a kind of document, as a model is asked for them. */
export const fieldShapes = (kind: string) =>
  Object.fromEntries(fieldsForKind(kind).map((spec) => [spec.field, shapeOf(spec)]))

/** How sure each value is, and where it stands. */
export const evidence = {
  field_confidence: z.record(z.string(), confidence).nullish().describe('By field'),
  field_sources: z.record(z.string(), source).nullish().describe('By field, for every value given'),
}
type Evidence = z.infer<z.ZodObject<typeof evidence>>

export const readingRules = `Give only what the document says. Leave out a field that it doesn't state, and never work one out or guess it.
Write numbers without grouping or currency signs, and dates as yyyy-mm-dd.`

/** Spelling that changes between a page and a quotation of it. */
const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(/[“”„"«»]/g, '"')
    .replace(/[‘’]/g, "'")
    .replace(/\s+/g, ' ')
    .trim()

/**
 * Finds where a quotation stands; nothing when the document doesn't hold it. Without a text, as in a
 * picture, nobody can look it up, and the page that was answered stays.
 */
function quotationFinder({ pages, pictures }: OpenedDocument) {
  const texts = pages.map(plain)
  const whole = texts.join(' ')
  return (snippet: string, answeredPage?: number | null): { page: number | null } | undefined => {
    if (pictures.length > 0) return { page: answeredPage ?? null }
    const parts = plain(snippet)
      .split(/…|\.\.\./)
      .map((part) => part.trim())
      .filter(Boolean)
    if (parts.length === 0 || !parts.every((part) => whole.includes(part))) return undefined
    const page = texts.findIndex((text) => text.includes(parts[0]!))
    return { page: texts.length > 1 && page >= 0 ? page + 1 : null }
  }
}

/**
 * Keeps the quotations that really stand in the document, each with its page. A value whose quotation
 * was made up, or that has none, is worth little, and says so.
 */
export function checkedEvidence<Answer extends Evidence>(
  answer: Answer,
  document: OpenedDocument,
): Answer {
  const find = quotationFinder(document)
  const sources: NonNullable<Evidence['field_sources']> = {}
  const doubts: NonNullable<Evidence['field_confidence']> = {}
  for (const field of Object.keys(answer.field_confidence ?? {})) doubts[field] = 'low'
  for (const [field, { snippet, page }] of Object.entries(answer.field_sources ?? {})) {
    const place = find(snippet, page)
    if (place) {
      sources[field] = { snippet, ...place }
      delete doubts[field]
    } else doubts[field] = 'low'
  }
  return {
    ...answer,
    field_sources: sources,
    field_confidence: { ...answer.field_confidence, ...doubts },
  }
}

interface Quoted {
  source_snippet?: string | null | undefined
  source_page?: number | null | undefined
}

/** The same for entries that carry one quotation each. */
export function checkedQuotations<Entry extends Quoted>(
  entries: readonly Entry[],
  document: OpenedDocument,
): Entry[] {
  const find = quotationFinder(document)
  return entries.map((entry) => {
    const { source_snippet: snippet, source_page: page } = entry
    const place = snippet ? find(snippet, page) : undefined
    return { ...entry, source_snippet: place && snippet, source_page: place?.page }
  })
}
