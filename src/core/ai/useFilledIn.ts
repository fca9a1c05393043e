import { useRef } from 'react'
import { isObject } from '#lib/read.ts'
import { nameKey } from '#lib/text.ts'

/** Fields that documents filled, by their paths, with what stood there before. */
type Filled = ReadonlyMap<string, { was: unknown; now: unknown }>

const pathsOf = (
  before: object,
  after: object,
  path = '',
): [string, { was: unknown; now: unknown }][] =>
  Object.entries(after).flatMap(([key, now]) => {
    const was = (before as Record<string, unknown>)[key]
    if (isObject(was) && isObject(now)) return pathsOf(was, now, `${path}${key}.`)
    return was === now ? [] : [[path + key, { was, now }]]
  })

function without<Form extends object>(form: Form, filled: Filled, path = ''): Form {
  const fields = Object.entries(form).map(([key, value]) => {
    if (isObject(value)) return [key, without(value, filled, `${path}${key}.`)]
    const found = filled.get(path + key)
    return [key, found && found.now === value ? found.was : value]
  })
  return Object.fromEntries(fields) as Form
}

/**
 * Remembers what documents filled into a form, so that those of two people, or two receipts, never mix: the
 * next document begins where nobody touched what the last one said.
 */
export function useFilledIn<Form extends object>() {
  const last = useRef<{ filled: Filled; about: string }>({ filled: new Map(), about: '' })
  return {
    /**
     * The form as the next document finds it. One about the same person, or that names nobody, such as the back
     * of a card, adds to what was read.
     */
    formFor(form: Form, about?: string): Form {
      const known = last.current.about
      return about && known && nameKey(about) !== known ? this.withoutRead(form) : form
    },
    /** The form as if no document had been read. */
    withoutRead(form: Form): Form {
      const { filled } = last.current
      last.current = { filled: new Map(), about: '' }
      return without(form, filled)
    },
    note(before: Form, after: Form, about = ''): void {
      const { filled, about: known } = last.current
      const now = pathsOf(before, after).map(([path, field]): [string, typeof field] => [
        path,
        { ...field, was: filled.has(path) ? filled.get(path)!.was : field.was },
      ])
      last.current = { filled: new Map([...filled, ...now]), about: nameKey(about) || known }
    },
  }
}
