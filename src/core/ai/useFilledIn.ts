import { useRef, useState } from 'react'
import { isObject } from '#lib/read.ts'
import { nameKey } from '#lib/text.ts'

type Fields = Record<string, unknown>

/** Fields that were filled, by their paths, with what stood there before. */
type Filled = Map<string, { was: unknown; now: unknown }>

interface Open {
  /** The form as it began. */
  began: Fields
  filled: Filled
  /** What the model was given of the form, which its answer replaces. */
  given: Fields
}

interface About {
  /** Whose document it is. */
  about?: string
  /** The fields that the model has read, as it read them: where they still say so, its answer takes their place. */
  given?: object
}

/** What goes into a form of what was read: nothing where somebody has typed, or where no field is. */
function open(read: Fields, form: Fields, { began, filled, given }: Open, path = ''): Fields {
  const taken: Fields = {}
  for (const [key, value] of Object.entries(read)) {
    const [now, first] = [form[key], began[key]]
    if (isObject(now) && isObject(value)) {
      const inner = { began: isObject(first) ? first : {}, filled, given: {} }
      const part = open(value, now, inner, `${path}${key}.`)
      if (Object.keys(part).length > 0) taken[key] = { ...now, ...part }
      continue
    }
    const held = filled.get(path + key)
    const isOpen = now === undefined || now === first || now === given[key] || held?.now === now
    if (value === undefined || value === now || !isOpen) continue
    taken[key] = value
    filled.set(path + key, { was: held && held.now === now ? held.was : now, now: value })
  }
  return taken
}

/** The fields that still say what was filled in, as they were before. */
function before(form: Fields, filled: Filled, path = ''): Fields {
  const back: Fields = {}
  for (const [key, value] of Object.entries(form)) {
    if (isObject(value)) {
      const part = before(value, filled, `${path}${key}.`)
      if (Object.keys(part).length > 0) back[key] = { ...value, ...part }
      continue
    }
    const found = filled.get(path + key)
    if (found && found.now === value) back[key] = found.was
  }
  return back
}

/**
 * Fills a form with what a model has read, but only where nobody has typed by then. It remembers what it filled in, so
 * that two people's documents, or two receipts, never mix: the next one begins where nobody touched what the last one
 * said. `shown` is the empty form, where `form` holds only what was typed: what it has no field for is left out, or it
 * would be stored unseen.
 */
export function useFilledIn<Form extends object>(
  form: Form,
  set: (changes: Partial<Form>) => void,
  shown: object = form,
) {
  const [began] = useState(form)
  const last = useRef({ filled: new Map() as Filled, about: '' })
  const latest = useRef({ form, set, shown })
  latest.current = { form, set, shown }
  const change = (changes: Fields) => {
    if (Object.keys(changes).length === 0) return
    latest.current.set(changes as Partial<Form>)
    latest.current.form = { ...latest.current.form, ...changes }
  }
  /** Leaves the form as if nothing had been read. */
  const takeBack = () => {
    const { filled } = last.current
    last.current = { filled: new Map(), about: '' }
    change(before(latest.current.form as Fields, filled))
  }
  return {
    takeBack,
    /**
     * Takes over what was read, or what `read` works out of it for the form as it is by now. What is about somebody
     * else takes the place of what was read before; what names nobody, such as the back of a card, adds to it.
     */
    fill(
      read: Partial<Form> | ((form: Form) => Partial<Form>),
      { about = '', given = {} }: About = {},
    ): void {
      const [name, known] = [nameKey(about), last.current.about]
      if (name && known && name !== known) takeBack()
      const found = typeof read === 'function' ? read(latest.current.form) : read
      const fields = Object.entries(found).filter(([key]) => key in latest.current.shown)
      const { filled } = last.current
      const state = { began: began as Fields, filled, given: given as Fields }
      change(open(Object.fromEntries(fields), latest.current.form as Fields, state))
      last.current.about = name || last.current.about
    },
  }
}
