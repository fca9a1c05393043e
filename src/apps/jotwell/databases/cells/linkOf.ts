import { readText } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'

/** Where a cell leads; nothing for a text that could run. */
export function linkOf(type: string, value: unknown): string | undefined {
  const text = readText(value, '').trim()
  if (type !== 'phone') return safeLink(text)
  return /^\+?[\d\s()./-]*\d[\d\s()./-]*$/.test(text)
    ? `tel:${text.replace(/[^+\d]/g, '')}`
    : undefined
}
