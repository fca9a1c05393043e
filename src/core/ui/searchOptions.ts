import { matchesSearch, nameKey } from '#lib/text.ts'

/** How choices are found by what is typed: "gluhbirne" means "Glühbirne" in every language of the system. */
export const findsOption = <Option>(
  option: Option,
  search: string,
  textOf: (option: Option) => string = String,
): boolean => matchesSearch(search, [textOf(option)])

const letters = new Intl.Collator('en', { sensitivity: 'base' })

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
