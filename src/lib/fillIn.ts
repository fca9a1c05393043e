import { escapeHtml } from './text.ts'

// A name neither begins nor ends with a blank: otherwise a page of them would be divided in every possible way.
const field = /\{\{\s*([\p{L}\p{M}\p{N}_.-]+(?: +[\p{L}\p{M}\p{N}_.-]+)*)\s*\}\}/gu

/** The names in double braces that a text has. */
export const namesIn = (text: string): string[] => [
  ...new Set([...text.matchAll(field)].map(([, name = '']) => name)),
]

/** A text with what its names in double braces stand for. In HTML, which is the usual case, values are text and never markup. */
export function fillIn(
  text: string,
  fields: Record<string, unknown>,
  write: (value: string) => string = escapeHtml,
): string {
  const valueFor = (name: string) => (Object.hasOwn(fields, name) ? String(fields[name] ?? '') : '')
  // Gaps close before values come in, so that nobody's own words are touched.
  return closeGaps(
    text.replace(field, (written, name: string) => (valueFor(name).trim() ? written : '\uFFFC')),
  ).replace(field, (_, name: string) => write(valueFor(name)))
}

/** Nobody is greeted with "Hello ,": where a field is empty, the space and the comma that led to it go too. */
const closeGaps = (text: string): string =>
  text.includes('\uFFFC')
    ? text
        // "…, your news" at the start of a line or an element
        .replace(/(^|\n|<[^/<>][^<>]*>)(?:\uFFFC ?)+(?:[,:!] ?)?/g, '$1')
        // "Hello …," and "Welcome, …!", looked at once for each row of gaps
        .replace(/(?:, ?|(?<!\uFFFC ?) ?)\uFFFC(?: ?\uFFFC)*(?=[,.;:!?\r\n]|<\/|<br|$)/g, '')
        // "Dear … Morgan"
        .replace(/ \uFFFC(?: ?\uFFFC)*(?= )/g, '')
        .replaceAll('\uFFFC', '')
    : text
