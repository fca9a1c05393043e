import { matchesSearch } from '#lib/text.ts'
import { type PriceTerms, readTemplate, type Template } from './readTemplate.ts'

/** In the order in which they are listed, the most used ones first. */
const order = [
  'proposal',
  'services-agreement',
  'mutual-nda',
  'quote',
  'statement-of-work',
  'contractor-agreement',
  'offer-letter',
  'letter-of-intent',
  'data-processing',
  'payment-reminder',
  'termination-notice',
  'project-brief',
  'meeting-minutes',
]

const texts = import.meta.glob<string>('./texts/*.md', {
  eager: true,
  query: '?raw',
  import: 'default',
})

/** A template with the prices of whoever uses it. */
export const templateWith = (id: string, terms?: PriceTerms): Template =>
  readTemplate(id, texts[`./texts/${id}.md`]!, terms)

export const templates: readonly Template[] = order.map((id) => templateWith(id))

export const templateCategories = [...new Set(templates.map(({ category }) => category))].sort()

export function findTemplates(search: string, category: string | undefined) {
  return templates.filter(
    (template) =>
      (!category || template.category === category) &&
      matchesSearch(search, [template.title, template.description]),
  )
}
