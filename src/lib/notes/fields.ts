/** Fields of the blocks' JSON: the stored value when it is of the right kind, else nothing. */

export const readStored = (value: unknown): string | undefined =>
  typeof value === 'string' && value.trim() ? value : undefined

export const readNotNegative = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : undefined

/** The stored id, or a fresh one where an entry came without. */
export const readId = (value: unknown): string => readStored(value) ?? crypto.randomUUID()
