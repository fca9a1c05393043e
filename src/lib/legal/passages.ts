/** The words of a question that say what it is about. */
export const askedWords = (question: string): string[] => [
  ...new Set(question.toLowerCase().match(/\p{L}{4,}/gu) ?? []),
]

const longest = 400

/** The passage of a text that holds most of the words; nothing where none of them stands there. */
export function bestPassage(text: string, words: readonly string[]): string | undefined {
  let best = { hits: 0, passage: '' }
  for (const passage of text.split(/\n+|(?<=[.!?]) +(?=\p{Lu})/u)) {
    const lower = passage.toLowerCase()
    const hits = words.filter((word) => lower.includes(word)).length
    if (hits > best.hits) best = { hits, passage }
  }
  if (best.hits === 0) return undefined
  const { passage } = best
  return passage.length > longest ? `${passage.slice(0, longest).trimEnd()}…` : passage.trim()
}
