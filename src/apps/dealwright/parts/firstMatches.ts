import { matchesSearch } from '#lib/text.ts'

/** The first records in which all that is looked for is found, in any order. Among very many it stops as soon as there are enough. */
export function firstMatches<T>(
  records: readonly T[],
  words: readonly string[],
  textsOf: (record: T) => string[],
  most = 8,
): T[] {
  const found: T[] = []
  for (const record of records) {
    if (found.length === most) break
    const texts = textsOf(record)
    if (words.every((word) => matchesSearch(word, texts))) found.push(record)
  }
  return found
}
