/**
 * What a form changed of the record that it was opened with; nothing when all stayed as it was.
 * Saving only this keeps what someone else, or a transaction, changed in the record meanwhile.
 */
export function changesOf<T extends object>(
  opened: T,
  values: { [K in keyof T]?: T[K] },
): { [K in keyof T]?: T[K] } | undefined {
  // Compared as text, since a list that a form copied is still the same list.
  const changed = Object.entries(values).filter(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(opened[key as keyof T]),
  )
  return changed.length > 0 ? (Object.fromEntries(changed) as Partial<T>) : undefined
}
