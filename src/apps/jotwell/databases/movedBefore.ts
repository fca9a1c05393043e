/**
 * The ids in the order that they have once some stand before another one, or last. Nothing where that
 * changes nothing.
 */
export function movedBefore(
  items: readonly { id: string }[],
  moved: ReadonlySet<string>,
  beforeId: string | null,
): string[] | undefined {
  const ids = items.map(({ id }) => id)
  const target = beforeId === null ? ids.length : ids.indexOf(beforeId)
  if (target < 0) return undefined
  const stays = (id: string) => !moved.has(id)
  const order = [
    ...ids.slice(0, target).filter(stays),
    ...ids.filter((id) => moved.has(id)),
    ...ids.slice(target).filter(stays),
  ]
  return order.some((id, place) => id !== ids[place]) ? order : undefined
}
