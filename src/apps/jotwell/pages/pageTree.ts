import type { Row } from '#core/data/client.ts'

/** A page as the tree knows it; the document comes with the page itself. */
export type Page = Omit<Row<'pages'>, 'content_tiptap' | 'search_text'>
export type Space = 'workspace' | 'private'

/** Holds the spreadsheets of a workspace, and is shown nowhere. */
export const spreadsheetPage = '__gridmere_databases__'

export const spaceOf = ({ space }: Pick<Page, 'space'>): Space =>
  space === 'private' ? 'private' : 'workspace'

export const byPosition = (a: Page, b: Page) => a.position - b.position || (a.id < b.id ? -1 : 1)

/** The pages that can be put in order among each other: below one page, or at the top of a space. */
export const siblingsIn = (pages: readonly Page[], parentId: string | null, space: Space): Page[] =>
  pages
    .filter(
      (page) =>
        page.parent_id === parentId &&
        (parentId !== null || spaceOf(page) === space) &&
        !page.deleted_at &&
        !page.archived_at,
    )
    .sort(byPosition)

/** The pages with all that lie below them, each once. */
export function withDescendants(pages: readonly Page[], ids: readonly string[]): string[] {
  const children = Map.groupBy(pages, ({ parent_id }) => parent_id)
  const found = new Set(ids)
  // A set is walked to its end, with what is added on the way.
  for (const id of found) for (const child of children.get(id) ?? []) found.add(child.id)
  return [...found]
}

/** The pages above one, from the top. */
export function pathTo(pages: readonly Page[], id: string): Page[] {
  const byId = new Map(pages.map((page) => [page.id, page]))
  const path: Page[] = []
  for (
    let above = byId.get(byId.get(id)?.parent_id ?? '');
    above && !path.includes(above);
    above = byId.get(above.parent_id ?? '')
  ) {
    path.unshift(above)
  }
  return path
}

export interface Move {
  parentId: string | null
  space: Space
  /** The pages there, in their new order. */
  order: string[]
}

/**
 * What a page that is dropped on another leads to: the other one's place among its siblings, or the
 * last place below a page that is named. Nothing when it wouldn't move, or would end below itself.
 */
export function planMove(
  pages: readonly Page[],
  activeId: string,
  overId: string,
  newParentId?: string | null,
): Move | undefined {
  const active = pages.find(({ id }) => id === activeId)
  const over = pages.find(({ id }) => id === overId)
  if (!active || !over) return undefined
  const parentId = newParentId === undefined ? over.parent_id : newParentId
  if (parentId && withDescendants(pages, [activeId]).includes(parentId)) return undefined
  const space = spaceOf(parentId ? active : over)
  const order = siblingsIn(pages, parentId, space).map(({ id }) => id)
  const from = order.indexOf(activeId)
  if (from < 0) return { parentId, space, order: [...order, activeId] }
  const to = order.indexOf(overId)
  if (to < 0 || to === from) return undefined
  return { parentId, space, order: order.toSpliced(from, 1).toSpliced(to, 0, activeId) }
}

/** The list as it looks once a page has moved. */
export function movePages(pages: readonly Page[], id: string, { parentId, space, order }: Move) {
  return pages
    .map((page) => ({
      ...page,
      ...(page.id === id && { parent_id: parentId, space: parentId ? page.space : space }),
      ...(order.includes(page.id) && { position: order.indexOf(page.id) }),
    }))
    .sort(byPosition)
}
