import { toPlainLetters } from './plainLetters.ts'

/** A count with its noun: "1 share", "2 shares", "3 classes". */
export const plural = (count: number, one: string, many = `${one}s`): string =>
  `${count} ${count === 1 ? one : many}`

/** The same for counts that may be large: "50,000 rows". */
export const counted = (count: number, one: string): string =>
  `${count.toLocaleString('en')} ${count === 1 ? one : `${one}s`}`

const list = new Intl.ListFormat('en')
/** "tests, rubrics, and letters" */
export const sentenceList = (parts: readonly string[]): string => list.format(parts)

export const capitalize = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1)

/** The first letters of a name's first two words. */
export const initials = (name: string): string =>
  words(name)
    .slice(0, 2)
    .map((word) => [...word][0])
    .join('')
    .toUpperCase()

/** A name as part of a file's name. */
export const fileNamePart = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-|-$/g, '')

/** Text from other programs can hold what no database keeps: an empty character, half an emoji. */
export const storableText = (text: string): string => text.replaceAll('\0', '').toWellFormed()

/** The same for two spellings of a name that differ in case or outer spaces alone. */
export const nameKey = (name: string): string => name.trim().toLowerCase()

/** Whether any of a record's texts holds what was typed into a search field. */
export const matchesSearch = (search: string, texts: readonly (string | null | undefined)[]) =>
  withoutAccents(texts.join(' ')).includes(withoutAccents(search.trim()))

/** For searching: whoever types "gluhbirne" means "Glühbirne". */
const withoutAccents = (text: string): string =>
  toPlainLetters(text.toLowerCase()).normalize('NFKD').replace(/\p{M}/gu, '')

const words = (text: string): string[] => text.split(/\s+/).filter(Boolean)

const escapes: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** Text as it stands in HTML, between tags as well as in the quotes of an attribute. */
export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => escapes[character] ?? character)

/** "Board", or "Board 2" where there is one already. */
export function freeName(name: string, others: readonly string[]): string {
  const taken = new Set(others)
  for (let count = 1; ; count += 1) {
    const next = count === 1 ? name : `${name} ${count}`
    if (!taken.has(next)) return next
  }
}
