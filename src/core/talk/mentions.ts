import type { Colleague } from './useColleagues.ts'

interface TypedMention {
  /** Where its "@" stands. */
  start: number
  /** What was typed behind it. */
  words: string
}

/** The mention that is being typed at the caret, if there is one. An address is none. */
export function mentionAt(text: string, caret: number): TypedMention | undefined {
  const [, words] = /(?:^|[\s(])@([^\s@]*(?: [^\s@]*)?)$/.exec(text.slice(0, caret)) ?? []
  return words === undefined ? undefined : { start: caret - words.length - 1, words }
}

const fold = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** The colleagues whose first or a later name begins as typed, or whose address does. */
export function fitting(colleagues: readonly Colleague[], words: string): Colleague[] {
  const typed = fold(words)
  return colleagues.filter(({ name, email }) => {
    const own = fold(name)
    return own.startsWith(typed) || own.includes(` ${typed}`) || fold(email).startsWith(typed)
  })
}

/** A text in pieces: those that name a colleague say whom. The longest name counts. */
export function splitMentions(text: string, colleagues: readonly Colleague[]) {
  const byLength = colleagues.toSorted((a, b) => b.name.length - a.name.length)
  const pieces: { text: string; person?: Colleague }[] = []
  let from = 0
  for (const { index } of text.matchAll(/(?<![^\s(])@/g)) {
    if (index < from) continue
    const person = byLength.find(
      ({ name }) =>
        text.startsWith(name, index + 1) &&
        !/[\p{L}\p{N}]/u.test(text[index + 1 + name.length] ?? ''),
    )
    if (!person) continue
    if (index > from) pieces.push({ text: text.slice(from, index) })
    from = index + 1 + person.name.length
    pieces.push({ text: text.slice(index, from), person })
  }
  if (from < text.length) pieces.push({ text: text.slice(from) })
  return pieces
}
