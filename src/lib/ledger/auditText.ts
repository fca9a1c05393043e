import { readObject } from '../read.ts'
import { capitalize } from '../text.ts'

/** "fx.auto_update" as people read it. */
const wordsOf = (key: string): string => capitalize(key.replaceAll('_', ' ').replaceAll('.', ', '))

function shown(value: unknown): string {
  if (value === null || value === undefined || value === '') return 'none'
  if (typeof value === 'boolean') return value ? 'yes' : 'no'
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** What an entry of the audit trail is about, and what changed: "Due date: 2027-01-31 → 2027-02-28". */
export function tellAudited(changes: unknown): { name?: string; details: string[] } {
  const { name, number, before, after, keys, ...facts } = readObject(changes)
  const old = readObject(before)
  const known = name ?? number ?? old.name
  const told = after
    ? Object.entries(readObject(after)).map(
        ([key, value]) => `${wordsOf(key)}: ${shown(old[key])} → ${shown(value)}`,
      )
    : Object.entries(facts).map(([key, value]) => `${wordsOf(key)}: ${shown(value)}`)
  // Before values were kept, a setting left its key alone.
  const details =
    told.length === 0 && Array.isArray(keys) ? keys.map((key) => wordsOf(`${key}`)) : told
  return { ...(typeof known === 'string' && { name: known }), details }
}
