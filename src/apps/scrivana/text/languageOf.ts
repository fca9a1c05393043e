import type { RichDocument } from '#lib/richText/document.ts'
import { plainText } from './words.ts'

/** A text that is mostly Arabic or Hebrew runs from the right, tables and lists included. */
export function languageOf(content: RichDocument): string {
  const text = plainText(content)
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0
  const [arabic, hebrew] = [count(/\p{Script=Arabic}/gu), count(/\p{Script=Hebrew}/gu)]
  if (2 * (arabic + hebrew) <= count(/\p{L}/gu)) return 'en'
  return arabic > hebrew ? 'ar' : 'he'
}
