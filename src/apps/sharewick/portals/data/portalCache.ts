import { readEntry, removeEntries, writeEntry } from '#core/outside/visitStorage.ts'
import { isObject, readText } from '#lib/read.ts'

const hour = 3_600_000
/** As long as a session may last. */
const oldest = 12 * hour

const entryOf = (endpoint: string, query = '') => `cache:${endpoint}?${query}`

/** The latest answer of a function, shown while a fresh one is on its way. */
export function readPortalCache(urlToken: string | undefined, endpoint: string, query?: string) {
  if (!urlToken) return undefined
  const entry = readEntry(urlToken, entryOf(endpoint, query))
  const storedAt = isObject(entry) ? readText(entry.storedAt, '') : ''
  if (!isObject(entry) || !storedAt) return undefined
  const ageMs = Date.now() - Date.parse(storedAt)
  if (!(ageMs <= oldest)) {
    removeEntries(urlToken, entryOf(endpoint, query))
    return undefined
  }
  return { data: entry.data, storedAt, ageMs, isStale: ageMs > hour }
}

export const writePortalCache = (
  urlToken: string,
  endpoint: string,
  query: string | undefined,
  data: unknown,
): void =>
  writeEntry(urlToken, entryOf(endpoint, query), { storedAt: new Date().toISOString(), data })
