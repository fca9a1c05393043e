/**
 * Works out up to five ways to go on with a translation from the words before the cursor.
 * completionsOf looks through the first three matches and then the terms, so when the list is cut
 * the memory comes before the glossary. A completion holds the full new text, which lets the
 * caller put it in place of the old one.
 */
export interface Completion {
  /** The whole translation as it would be. */
  text: string
  source: 'tm' | 'subsegment' | 'glossary'
  label: string
}

interface CompletionInput {
  value: string
  cursor: number
  matches: readonly { target_text: string; score: number }[]
  terms: readonly { source: string; target: string }[]
}

/** How the memory and the terms would go on with what is being typed. */
export function completionsOf({ value, cursor, matches, terms }: CompletionInput): Completion[] {
  const before = value.slice(0, cursor)
  const partial = /\S*$/.exec(before)![0].toLowerCase()
  // Nothing is offered until the word at the cursor has two characters, nor right after a space,
  // where partial is empty.
  if (!value.trim() || value.length < 2 || partial.length < 2) return []
  // What stands before the unfinished word, with its letters as they were typed.
  const start = before.slice(0, before.length - partial.length)
  const found: Completion[] = []
  const add = (completion: Completion) => {
    if (!found.some(({ text }) => text === completion.text)) found.push(completion)
  }
  // Compares without case, so from must be in lower case already. A text equal to what is typed
  // adds nothing and doesn't count.
  const goesOn = (text: string, from: string) => {
    const small = text.toLowerCase()
    return small.startsWith(from) && small !== from
  }
  for (const { target_text, score } of matches.slice(0, 3)) {
    if (goesOn(target_text, value.toLowerCase())) {
      found.push({ text: target_text, source: 'tm', label: `TM ${score}%` })
    }
    const words = target_text.match(/\S+/g) ?? []
    // From the first fitting word on, the rest of the match is taken: 'say wo' and 'Hello world
    // of' give 'say world of'. What stood behind the cursor is not kept here, whereas a term
    // leaves it in place.
    const at = words.findIndex((word) => goesOn(word, partial))
    if (at >= 0) {
      add({ text: start + words.slice(at).join(' '), source: 'subsegment', label: 'TM word' })
    }
  }
  for (const { source, target } of terms) {
    if (goesOn(target, partial)) {
      add({ text: start + target + value.slice(cursor), source: 'glossary', label: source })
    }
  }
  return found.slice(0, 5)
}
