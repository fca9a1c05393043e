import { readText } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'

/** The web address that a cell opens: http and https alone, since others could run something. */
export function webAddress(value: unknown): string | undefined {
  const link = safeLink(readText(value, ''))
  return link && /^https?:/i.test(link) ? link : undefined
}

/** An address without what all of them begin with. */
export const shortAddress = (text: string): string =>
  text
    .trim()
    .replace(/^https?:\/\//i, '')
    .replace(/^www\./i, '')

export const isPicture = (address: string): boolean =>
  /\.(?:png|jpe?g|gif|webp|avif|svg)$/i.test(new URL(address).pathname)

/** The address to write to; nothing for a text that is none. */
export function mailAddress(value: unknown): string | undefined {
  const text = readText(value, '').trim()
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text) ? `mailto:${text}` : undefined
}

/** What a telephone dials. */
export function phoneAddress(value: unknown): string | undefined {
  const text = readText(value, '').trim()
  if (!/^\+?[\d\s()./-]*\d[\d\s()./-]*$/.test(text)) return undefined
  return `tel:${text.replace(/[^+\d]/g, '')}`
}

/** A number of ten digits as it is written in North America; others stay as they were typed. */
export function phoneText(value: unknown): string {
  const text = readText(value, '').trim()
  const [, country, area, first, last] = /^(\+?1)?(\d{3})(\d{3})(\d{4})$/.exec(text) ?? []
  return area ? `${country ? '+1 ' : ''}(${area}) ${first}-${last}` : text
}
