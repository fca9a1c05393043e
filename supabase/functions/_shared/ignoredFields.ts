import { isObject } from '#lib/read.ts'

/**
 * What a program sent and nobody reads, as in "firstName" or "tasks.dueDate": answers name it, since a misspelt field
 * would pass for done.
 */
export function ignoredFields(sent: unknown, read: unknown): string[] {
  const found = new Set<string>()
  const compare = (given: unknown, taken: unknown, place: string) => {
    if (Array.isArray(given) && Array.isArray(taken)) {
      given.forEach((item, i) => {
        compare(item, taken[i], place)
      })
    } else if (isObject(given) && isObject(taken)) {
      for (const [name, value] of Object.entries(given)) {
        if (name in taken) compare(value, taken[name], `${place}${name}.`)
        else found.add(place + name)
      }
    }
  }
  compare(sent, read, '')
  return [...found].slice(0, 50)
}
