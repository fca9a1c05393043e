/** Readers for stored JSON: each gives a value of the right kind or the fallback, and never fails. */
export type JsonObject = Record<string, unknown>

export function isObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export const readObject = (value: unknown): JsonObject => (isObject(value) ? value : {})

export const readList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

export const readBoolean = (value: unknown, fallback: boolean): boolean =>
  typeof value === 'boolean' ? value : fallback

export const readNumber = (value: unknown, fallback: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback

export const readText = (value: unknown, fallback: string): string =>
  typeof value === 'string' ? value : fallback

/** The trimmed text, or nothing when it is blank or no text at all. */
export function readFilled(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  return text || undefined
}

export function readOneOf<const T extends string>(
  value: unknown,
  options: readonly T[],
  fallback: T,
): T {
  return options.find((option) => option === value) ?? fallback
}
