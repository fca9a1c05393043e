export interface Term {
  id: string
  source_term: string
  target_term: string
  is_forbidden: boolean
  case_sensitive: boolean
  exact_match: boolean
  definition?: string | null
  context_example?: string | null
  category?: string | null
  part_of_speech?: string | null
}

export interface TermMatch {
  term: Term
  startIndex: number
  endIndex: number
  matchedText: string
}

/** In small letters, each in its place: a Turkish İ would become two signs. */
const inSmall = (text: string) => text.replaceAll('İ', 'i').toLowerCase()

const isWordSign = (sign: string | undefined) => sign !== undefined && /\w/.test(sign)

/** Where terms stand in a text. Of those that overlap the earliest counts, and of two that begin together the longer. */
export function findGlossaryMatches(text: string, terms: readonly Term[]): TermMatch[] {
  if (!text) return []
  const small = inSmall(text)
  const found: TermMatch[] = []
  for (const term of terms) {
    const sought = term.case_sensitive ? term.source_term : inSmall(term.source_term)
    const searched = term.case_sensitive ? text : small
    if (!sought) continue
    let from = searched.indexOf(sought)
    while (from >= 0) {
      const end = from + term.source_term.length
      const isWhole = !isWordSign(text[from - 1]) && !isWordSign(text[end])
      if (!term.exact_match || isWhole) {
        found.push({ term, startIndex: from, endIndex: end, matchedText: text.slice(from, end) })
        from = searched.indexOf(sought, end)
      } else from = searched.indexOf(sought, from + 1)
    }
  }
  found.sort((a, b) => a.startIndex - b.startIndex || b.matchedText.length - a.matchedText.length)
  let end = 0
  return found.filter((match) => {
    if (match.startIndex < end) return false
    end = match.endIndex
    return true
  })
}

/** What a translation makes of the terms in its source. */
export function checkTermCompliance(target: string, matches: readonly TermMatch[]) {
  const missing: TermMatch[] = []
  const forbidden: TermMatch[] = []
  const compliant: TermMatch[] = []
  const has = (word: string, { case_sensitive }: Term) =>
    word !== '' &&
    (case_sensitive ? target.includes(word) : target.toLowerCase().includes(word.toLowerCase()))
  for (const match of matches) {
    const { term } = match
    if (!target) {
      if (!term.is_forbidden) missing.push(match)
    } else if (term.is_forbidden) {
      // Other tools forbid the translation, and not the word that is translated.
      if (has(term.source_term, term) || has(term.target_term, term)) forbidden.push(match)
    } else (has(term.target_term, term) ? compliant : missing).push(match)
  }
  return { missing, forbidden, compliant }
}

/** The terms that may stand in a text, quickly, for files of thousands of segments. */
export function termFinder(terms: readonly Term[]): (text: string) => TermMatch[] {
  const byStart = Map.groupBy(terms, ({ source_term }) => inSmall(source_term).slice(0, 3))
  const known = new Map<string, TermMatch[]>()
  return (text) => {
    const before = known.get(text)
    if (before) return before
    const small = inSmall(text)
    const near = new Set<Term>()
    for (let at = 0; at < small.length; at += 1) {
      for (let length = 1; length <= 3; length += 1) {
        for (const term of byStart.get(small.slice(at, at + length)) ?? []) near.add(term)
      }
    }
    const found = near.size ? findGlossaryMatches(text, [...near]) : []
    known.set(text, found)
    return found
  }
}
