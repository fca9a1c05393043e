import { matchesSearch, nameKey } from '#lib/text.ts'

/** How choices are found by what is typed: "gluhbirne" means "Glühbirne" in every language of the system. */
export const findsOption = <Option>(
  option: Option,
  search: string,
  textOf: (option: Option) => string = String,
): boolean => matchesSearch(search, [textOf(option)])

const letters = new Intl.Collator('en', { sensitivity: 'base' })

/** What somebody means who types this and goes on at once: the one that is called so, or the only one that begins so. */
export function meantOption<Option extends Named>(options: readonly Option[], typed: string) {
  const search = nameKey(typed)
  if (!search) return undefined
  const named = options.filter(
    ({ text, code }) => nameKey(text) === search || (code && nameKey(code) === search),
  )
  const found =
    named.length > 0 ? named : options.filter(({ text }) => nameKey(text).startsWith(search))
  return found.length === 1 ? found[0] : undefined
}

interface Named {
  text: string
  /** Its own number or short name. */
  code?: string | null
}

/**
 * What begins with the search comes first: of two countries that hold the word, the one it names. A code that
 * is typed whole comes before that: item "10" before "1001".
 */
export function bestFirst<Option extends Named>(options: readonly Option[], typed: string) {
  const search = nameKey(typed)
  if (!search) return [...options]
  const rank = ({ text, code }: Option) =>
    code && nameKey(code) === search
      ? 0
      : letters.compare(text.slice(0, search.length), search) === 0
        ? 1
        : 2
  return options
    .map((option) => ({ option, rank: rank(option) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ option }) => option)
}
