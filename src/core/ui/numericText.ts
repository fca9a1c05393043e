import type { NumberSystem } from '#lib/money.ts'

interface NumberKind {
  decimals?: boolean
  negative?: boolean
}

const dotsGroup = /^\D*\d{1,3}((\.\d{3})+,\d+|(\.\d{3}){2,})\D*$/

/**
 * Keeps of a typed or pasted text what a number may contain. Commas, blanks and apostrophes group
 * thousands; a pasted "1.234,50" is read as people write it where the comma is the decimal sign.
 */
export function cleanNumber(text: string, { decimals, negative }: NumberKind = {}): string {
  const plain = dotsGroup.test(text) ? text.replaceAll('.', '').replace(',', '.') : text
  const sign = negative && /^\s*[-−]/.test(plain) ? '-' : ''
  const [whole = '', ...rest] = plain.replace(/[^\d.]/g, '').split('.')
  return sign + whole + (decimals && rest.length > 0 ? `.${rest.join('')}` : '')
}

const groups: Record<NumberSystem, RegExp> = {
  western: /\B(?=(\d{3})+$)/g,
  indian: /\B(?=(\d{2})*\d{3}$)/g,
}

/** "1234567.5" as "1,234,567.5", or "12,34,567.5"; a text that is no number stays as it is. */
export function groupThousands(text: string, system: NumberSystem = 'western'): string {
  const [, sign, whole, fraction = ''] = /^(-?)(\d+)(\.\d*)?$/.exec(text) ?? []
  return whole === undefined ? text : sign + whole.replace(groups[system], ',') + fraction
}
