import { toPlainLetters } from './plainLetters.ts'

/**
 * A text as part of an address or a tag: "Café Noé GmbH" is "cafe-noe-gmbh". Nothing is left of a text in other
 * letters; who needs a name then has one of its own.
 */
export const slugOf = (text: string, longest?: number): string =>
  toPlainLetters(text.toLowerCase())
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, longest)
    .replace(/-$/, '')
