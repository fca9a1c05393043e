import { type DatabaseProperty, optionOf } from '#lib/databases/model.ts'

/** A relation cell after one of its rows was chosen: linked if it wasn't, else no longer. */
export function nextLinks(
  relation: DatabaseProperty,
  links: readonly unknown[],
  rowId: string,
): unknown[] | null {
  const others = links.filter((id) => id !== rowId)
  if (others.length < links.length) return others.length ? others : null
  return optionOf(relation, 'relationType') === 'one' ? [rowId] : [...links, rowId]
}

/** A list with an entry added, or without it where it was in there. */
export const toggled = (list: readonly unknown[], id: string): unknown[] =>
  list.includes(id) ? list.filter((each) => each !== id) : [...list, id]
