/**
 * The words of a question that say what it is about: the longer ones, numbers, and abbreviations like "VAT". Of a few
 * words, each counts.
 */
export function askedWords(question: string): string[] {
  const words = question.match(/[\p{L}\p{N}]+/gu) ?? []
  const telling = words.filter((word) => /^\p{L}{4,}|\p{N}|^\p{Lu}{2,}$/u.test(word))
  const asked = words.length <= 3 || telling.length === 0 ? words : telling
  return [...new Set(asked.map((word) => word.toLowerCase()))]
}

const longest = 400

/** The passage of a text that holds most of the words; nothing where none of them stands there. */
export function bestPassage(text: string, words: readonly string[]): string | undefined {
  let best = { hits: 0, passage: '' }
  for (const passage of text.split(/\n+|(?<=[.!?]) +(?=\p{Lu})/u)) {
    const lower = passage.toLowerCase()
    const whole = new Set(lower.match(/[\p{L}\p{N}]+/gu))
    // A short one stands in many others: "ip" in "ship".
    const hits = words.filter((word) =>
      word.length < 4 ? whole.has(word) : lower.includes(word),
    ).length
    if (hits > best.hits) best = { hits, passage }
  }
  if (best.hits === 0) return undefined
  const { passage } = best
  return passage.length > longest ? `${passage.slice(0, longest).trimEnd()}…` : passage.trim()
}
