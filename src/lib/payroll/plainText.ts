import { toPlainLetters } from '../plainLetters.ts'

/** On one line, for files whose records are lines. */
export const oneLine = (text: string): string => text.replace(/[\r\n\u2028\u2029]+/g, ' ').trim()

/** In the plain letters that older bank formats know; "Zoë" becomes "Zoe", and what has no such letter is left out. */
export const plainLetters = (text: string): string =>
  toPlainLetters(oneLine(text))
    .normalize('NFKD')
    .replace(/[^\x20-\x7e]/g, '')
    .replace(/ {2,}/g, ' ')
    .trim()
