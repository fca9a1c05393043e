import { choicesIn, extractTags } from '#lib/localisation/tags.ts'

export interface PseudoOptions {
  preservePlaceholders: boolean
  useDiacritics: boolean
  expansionRatio: number
  prefix: string
  suffix: string
  addBrackets: boolean
}

export const defaultPseudoOptions: PseudoOptions = {
  preservePlaceholders: true,
  useDiacritics: true,
  expansionRatio: 1.3,
  prefix: '',
  suffix: '',
  addBrackets: true,
}

const letters = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'
/**
 * Matched to `letters` by position, so both must keep the same length and order.
 */
const accented = [...'àƀçđéƒĝĥîĵķļɱñöþɋŕšţûṽŵẋýžÀƁÇĐÉƑĜĤÎĴĶĻṀÑÖÞɊŔŠŢÛṼŴẊÝŽ']

function transformed(text: string, useDiacritics: boolean): string {
  if (!useDiacritics) return text.replace(/[aeiou]/gi, (vowel) => vowel + vowel.toLowerCase())
  return text.replace(/[a-z]/gi, (letter) => accented[letters.indexOf(letter)]!)
}

const padding = 'lorem ipsum dolor sit amet '

/** No translation, but as long as one, and easy to tell from text that was never given out for translation. */
export function pseudoTranslate(
  text: string,
  options: PseudoOptions = defaultPseudoOptions,
): string {
  if (!text) return text
  const { preservePlaceholders, useDiacritics, expansionRatio, prefix, suffix, addBrackets } =
    options
  let at = 0
  let result = ''
  // The words by which a message chooses its form would be lost among the others.
  const kept = preservePlaceholders ? [...choicesIn(text), ...extractTags(text)] : []
  // At the same start the longer stretch comes first, and what begins inside a copied one is
  // skipped: of 0–10 and 0–4, only 0–10 is used.
  for (const { start, end } of kept.sort((a, b) => a.start - b.start || b.end - a.end)) {
    if (start < at) continue
    result += transformed(text.slice(at, start), useDiacritics) + text.slice(start, end)
    at = end
  }
  result += transformed(text.slice(at), useDiacritics)
  if (expansionRatio > 1) {
    // Measured on the altered text: 20 characters at a ratio of 1.5 get a blank and 10 more.
    const length = Math.ceil(result.length * (expansionRatio - 1))
    result += ` ${padding.repeat(Math.ceil(length / padding.length)).slice(0, length)}`
  }
  result = prefix + result + suffix
  return addBrackets ? `[!! ${result} !!]` : result
}
