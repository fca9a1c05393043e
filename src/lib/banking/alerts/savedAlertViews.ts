import { readObject, readText } from '../../read.ts'
import { nameKey } from '../../text.ts'
import { type AlertFilters, sanitizeAlertFilters } from './alertFilters.ts'

interface SavedAlertView {
  id: string
  name: string
  createdAt: string
  filters: AlertFilters
  isDefault?: true
}

const mostSavedViews = 20
const normalName = (name: unknown) => readText(name, '').trim().replace(/\s+/g, ' ').slice(0, 60)

export function parseSavedAlertView(stored: unknown): SavedAlertView | undefined {
  const from = readObject(stored)
  const [id, name] = [readText(from.id, ''), normalName(from.name)]
  if (!id || !name) return undefined
  return {
    id,
    name,
    createdAt: readText(from.createdAt, new Date(0).toISOString()),
    filters: sanitizeAlertFilters(from.filters),
    ...(from.isDefault === true && { isDefault: true }),
  }
}

export const savedViewRefusals = {
  not_found: 'This view was deleted meanwhile.',
  invalid_name: 'Give the view a name.',
  duplicate_name: 'A view of this name exists already.',
  limit_reached: `There are ${mostSavedViews} views already. Delete one first.`,
}

/** The list with one view more, or why it can't be added. */
export function createSavedAlertView(
  views: readonly SavedAlertView[],
  given: { name: string; filters: AlertFilters },
  { id = crypto.randomUUID(), now = new Date() }: { id?: string; now?: Date } = {},
) {
  const name = normalName(given.name)
  const refused = (reason: keyof typeof savedViewRefusals) => ({ ok: false, reason }) as const
  if (!name) return refused('invalid_name')
  if (views.some((view) => nameKey(view.name) === nameKey(name))) return refused('duplicate_name')
  if (views.length >= mostSavedViews) return refused('limit_reached')
  const filters = sanitizeAlertFilters(given.filters)
  const view: SavedAlertView = { id, name, createdAt: now.toISOString(), filters }
  return { ok: true, views: [...views, view], view } as const
}

/** The list with a view under another name, or why it can't have that. */
export function renameSavedAlertView(views: readonly SavedAlertView[], id: string, given: string) {
  const name = normalName(given)
  const refused = (reason: keyof typeof savedViewRefusals) => ({ ok: false, reason }) as const
  if (!name) return refused('invalid_name')
  const renamed = views.find((view) => view.id === id)
  if (!renamed) return refused('not_found')
  if (views.some((view) => view !== renamed && nameKey(view.name) === nameKey(name))) {
    return refused('duplicate_name')
  }
  const view = { ...renamed, name }
  return { ok: true, views: views.map((each) => (each === renamed ? view : each)), view } as const
}
