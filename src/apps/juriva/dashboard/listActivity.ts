import { isOfKind, type LegalAct } from '../audit/legalActs.ts'

interface ActivityFilter {
  /** "all", or one kind. */
  category?: string
  /** Spaces alone ask for nothing. */
  text?: string
  maxItems?: number
}

/** The entries that a feed shows. */
export function listActivity(
  acts: readonly LegalAct[],
  { category = 'all', text = '', maxItems }: ActivityFilter = {},
): LegalAct[] {
  const sought = text.trim() ? text.toLowerCase() : ''
  const found = acts.filter(
    (act) =>
      (category === 'all' || isOfKind(act, category)) &&
      [act.target, act.action, act.user].some((field) => field.toLowerCase().includes(sought)),
  )
  return maxItems ? found.slice(0, maxItems) : found
}
