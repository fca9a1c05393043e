import { couldBeThousands, type DecimalMark, figureOf, plainDigits } from './tables/numberText.ts'
import { plural } from './text.ts'

interface NumberKind {
  decimals?: boolean
  /** The most decimals that it can have: those of its currency, for an amount. */
  places?: number
  negative?: boolean
}

interface Marks {
  /** Between the thousands: a comma, a point, or what is read like a blank. */
  group: string
  decimal: DecimalMark
  /** Groups a whole number. */
  write: (whole: bigint) => string
}

// Making a formatter costs far more than using it.
const known = new Map<string, Marks>()

function marksOf(locale: string): Marks {
  const found = known.get(locale)
  if (found) return found
  const format = new Intl.NumberFormat(locale, { numberingSystem: 'latn' })
  const signs = new Map(format.formatToParts(1234567.8).map(({ type, value }) => [type, value]))
  const marks: Marks = {
    group: signs.get('group') ?? ' ',
    decimal: signs.get('decimal') === ',' ? ',' : '.',
    write: (whole: bigint) => format.format(whole),
  }
  known.set(locale, marks)
  return marks
}

/**
 * The plain number behind a typed or pasted text, "1234.5", or what is wrong with it. It is read as the
 * locale writes numbers, and in another way where only that makes sense, such as "1.234,50" or "12,5"
 * beside a decimal point. A sum, a multiplier or a word is refused: nothing is left out to get a number.
 */
export function readTypedNumber(
  text: string,
  locale: string,
  { places, decimals = places !== undefined && places > 0, negative }: NumberKind = {},
): { number: string; problem?: string } {
  if (!text.trim()) return { number: '' }
  const refuse = (problem: string) => ({ number: '', problem })
  const example = () => writeNumber(decimals ? '1234.50' : '1234567', locale)

  const { group, decimal } = marksOf(locale)
  const figure = figureOf(text)
  // A mark at the end waits for its decimals.
  const body = figure?.body.replace(/[.,]$/, '') ?? ''
  const own = plainDigits(body, decimal)
  const number = own ?? plainDigits(body, decimal === '.' ? ',' : '.')
  if (!number) return refuse(`This can’t be read as a number. Write it like ${example()}.`)
  // Nobody writes a count with three decimals: "12.000" are twelve thousand shares to many, and twelve to none.
  const isOwn = own && (body.includes(group) || (decimals && body.includes(decimal)))
  const [whole = '', fraction = ''] = number.split('.')
  const hasTooMany = decimals && places !== undefined && fraction.length > places
  // No amount has three decimals where its currency has two: whoever writes "4,600" may mean thousands, also where
  // a comma marks the decimals.
  if ((!isOwn || hasTooMany) && couldBeThousands(body)) {
    return refuse(`This can be read in two ways. Write it like ${example()}.`)
  }
  if (hasTooMany) return refuse(`Enter no more than ${plural(places, 'decimal')}.`)
  const isZero = !/[1-9]/.test(number)
  if (figure?.negative && !negative && !isZero) return refuse('This can’t be below zero.')
  if (!decimals && /[1-9]/.test(fraction)) return refuse('Enter a whole number.')
  const sign = figure?.negative && !isZero ? '-' : ''
  return { number: sign + (whole || '0') + (decimals && fraction ? `.${fraction}` : '') }
}

/** "1234567.5" as the locale writes it: "1,234,567.5". A text that is no number stays as it is. */
export function writeNumber(number: string, locale: string, { grouped = true } = {}): string {
  const [, sign, whole, fraction] = /^(-?)(\d+)(?:\.(\d*))?$/.exec(number) ?? []
  if (whole === undefined) return number
  const { decimal, write } = marksOf(locale)
  return sign + (grouped ? write(BigInt(whole)) : whole) + (fraction ? decimal + fraction : '')
}
