/*
 * Lists the categories offered for snippets, and reduces snippet content of unknown shape to one
 * string: HTML first, then plain text, then a dash when an object holds neither.
 */
import { isObject, readText } from '#lib/read.ts'

export const snippetCategories = [
  { value: 'general', label: 'General' },
  { value: 'headers', label: 'Headers' },
  { value: 'cta', label: 'CTAs' },
  { value: 'footers', label: 'Footers' },
  { value: 'social', label: 'Social' },
  { value: 'testimonials', label: 'Testimonials' },
  { value: 'promotions', label: 'Promotions' },
]

/** What a snippet says, whichever way it holds it. */
export const snippetText = (content: unknown): string =>
  isObject(content)
    ? readText(content.html, '') || readText(content.text, '') || '—'
    : String(content ?? '—')
