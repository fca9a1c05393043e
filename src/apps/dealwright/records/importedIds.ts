import { plainSha256 } from '#lib/sha256.ts'

interface Held {
  id: string
  deleted_at: string | null
  merged_into?: string | null
}

const digestOf = (text: string) => plainSha256(new TextEncoder().encode(text)).slice(0, 16)

function uuidOf(bytes: Uint8Array): string {
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}

/** Always the same id for the same text. */
function idOf(text: string): string {
  const hash = digestOf(text)
  hash[6] = (hash[6]! & 0x0f) | 0x80
  hash[8] = (hash[8]! & 0x3f) | 0x80
  return uuidOf(hash)
}

/**
 * That of a deal's value in a field of people's own, as the database makes it: two people who fill it in without a
 * connection write one value.
 */
export const customValueId = (dealId: string, fieldId: string): string =>
  uuidOf(digestOf(`${dealId} ${fieldId}`))

/**
 * Gives each row of a file its id, made from what it says: sent again, it is the same row. Undefined where it is here
 * already. Of equal rows in one file each counts; one that was deleted here comes back as another row.
 */
export function importedIds(scope: string, keys: readonly string[], held: readonly Held[]) {
  const known = new Map(held.map((row) => [row.id, row]))
  const counts = new Map<string, number>()
  return keys.map((key) => {
    for (let n = counts.get(key) ?? 0; ; n += 1) {
      counts.set(key, n + 1)
      const id = idOf(`${scope}\n${key}\n${n}`)
      const row = known.get(id)
      if (!row) return id
      if (!row.deleted_at || row.merged_into) return undefined
    }
  })
}
