import type { Fields } from '#core/live/keptChange.ts'

/** What only the other one says, and of tags and long texts what both do. */
export function joinedFields(stays: Fields, goes: Fields, fields: readonly string[]): Fields {
  const joined: Record<string, unknown> = {}
  for (const field of fields) {
    const [own, more] = [stays[field], goes[field]]
    const isEmpty = own === null || own === ''
    if (Array.isArray(own) && Array.isArray(more)) {
      const added = more.filter((one) => !own.includes(one))
      if (added.length > 0) joined[field] = [...own, ...added]
    } else if (more !== null && more !== '' && isEmpty) joined[field] = more
    else if (['notes', 'description'].includes(field) && more && more !== own) {
      joined[field] = `${own}\n\n${more}`
    }
  }
  return joined
}
