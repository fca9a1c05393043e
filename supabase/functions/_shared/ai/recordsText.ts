import { isObject } from '#lib/read.ts'

/** In letters: about what every model reads at once, with room for its answer. */
const mostLetters = 60_000
/** How long a single text may be, tried one after the other until everything fits. */
const textLengths = [Number.POSITIVE_INFINITY, 16_000, 8000, 4000, 2000, 1000, 400, 200]
/** How many entries of a list stay once short texts alone are too much. */
const listLengths = [100, 50, 25, 12, 6]
/** The last entries of a list may be longer than those before: the question that is still open stands there. */
const latest = 3

/** Its beginning and its end: a letter names its matter first, and ends with what it asks for. */
function shortText(text: string, most: number): string {
  if (text.length <= most) return text
  const head = Math.ceil(most * 0.6)
  const tail = most - head
  return `${text.slice(0, head)} […${text.length - most} letters left out…] ${text.slice(-tail)}`
}

function shortened(value: unknown, text: number, list: number): unknown {
  if (typeof value === 'string') return shortText(value, text)
  if (Array.isArray(value)) {
    const kept = value.slice(-list)
    const entries = kept.map((entry, i) =>
      shortened(entry, i < kept.length - latest ? text / 4 : text, list),
    )
    const left = value.length - kept.length
    return left > 0 ? [`[…${left} earlier entries left out…]`, ...entries] : entries
  }
  if (!isObject(value)) return value
  // What nobody knows is left out: a model takes an empty value for a fact.
  const known = Object.entries(value).filter(([, held]) => held !== null && held !== '')
  return Object.fromEntries(known.map(([key, held]) => [key, shortened(held, text, list)]))
}

/**
 * An app's records as a model reads them. What is too long for it is shortened, old entries more than the last ones,
 * and it is told so.
 */
export function recordsText(records: object, most = mostLetters): string {
  const tries = [
    ...textLengths.map((text) => [text, Number.POSITIVE_INFINITY] as const),
    ...listLengths.map((list) => [200, list] as const),
  ]
  let written = ''
  for (const [text, list] of tries) {
    written = JSON.stringify(shortened(records, text, list))
    if (written.length <= most) break
  }
  return written.includes(' left out…]')
    ? `Some of this is shortened. Conclude nothing from what is left out.\n${written.slice(0, most)}`
    : written
}
