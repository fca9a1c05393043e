/** How somebody arranged a table's columns. */
export interface ColumnLook {
  /** Undefined until somebody chose: then the columns follow the room. */
  hidden?: readonly string[]
  /** From left to right, hidden ones included; empty until a column was moved. */
  order: readonly string[]
  /** In pixels at the usual size of text. */
  widths: Readonly<Record<string, number>>
}

export const usualLook: ColumnLook = { order: [], widths: {} }

/** A column that is new since somebody moved the others comes last. */
export function inOrder<T extends { id: string }>(
  columns: readonly T[],
  { order }: ColumnLook,
): readonly T[] {
  if (order.length === 0) return columns
  const places = new Map(order.map((id, place) => [id, place]))
  const placeOf = ({ id }: T) => places.get(id) ?? order.length
  // The first names the row, and stays.
  const [first, ...others] = columns
  return first ? [first, ...others.sort((a, b) => placeOf(a) - placeOf(b))] : columns
}

/** Where `target` stands, a column that comes from its left stands right of it, and the other way round. */
export function movedTo(ids: readonly string[], id: string, target: string): string[] {
  const next = ids.filter((each) => each !== id)
  next.splice(ids.indexOf(target), 0, id)
  return next
}
