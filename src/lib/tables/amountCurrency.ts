import { currencyTable, findCurrency } from '../currency.ts'
import { rememberLast } from '../rememberLast.ts'
import { figureOf } from './numberText.ts'

/** As people shorten some, beside the signs that every platform knows. */
const shortened: Record<string, readonly string[]> = {
  dh: ['AED', 'MAD'],
  dhs: ['AED', 'MAD'],
  sr: ['SAR'],
  qr: ['QAR'],
  kd: ['KWD'],
  bd: ['BHD'],
  tl: ['TRY'],
  ksh: ['KES'],
  fr: ['CHF'],
  sfr: ['CHF'],
  rs: ['INR'],
  us$: ['USD'],
  円: ['JPY'],
  元: ['CNY', 'TWD'],
  원: ['KRW'],
}

const signKey = (sign: string) => sign.trim().toLowerCase().replace(/\.$/, '')

/** Every currency that is written with a sign: "$" stands for some thirty of them. */
const codesBySign = rememberLast((currencies: typeof currencyTable) => {
  const codes = new Map(Object.entries(shortened).map(([sign, held]) => [sign, new Set(held)]))
  for (const { code, symbol } of currencies) {
    const narrow = new Intl.NumberFormat('en', {
      style: 'currency',
      currency: code,
      currencyDisplay: 'narrowSymbol',
    })
    const written = narrow.formatToParts(1).find(({ type }) => type === 'currency')?.value ?? code
    for (const sign of [signKey(written), signKey(symbol)]) {
      codes.set(sign, (codes.get(sign) ?? new Set()).add(code))
    }
  }
  return codes
})

/** What an amount says of its currency: "SEK" of "SEK 90,000.00", "€" of "5 €"; nothing of a plain number. */
export const currencySignOf = (text: string): string => figureOf(text)?.sign ?? ''

/**
 * The currency that a code or a sign means. Of several with one sign it is the one expected, else the one that is
 * always written so, as "$" is for the US dollar; of "kr" alone nobody can tell.
 */
export function currencyOfSign(sign: string, expected = ''): string | undefined {
  const known = findCurrency(sign.trim())?.code
  if (known) return known
  const codes = [...(codesBySign(currencyTable).get(signKey(sign)) ?? [])]
  return codes.includes(expected)
    ? expected
    : codes.length === 1
      ? codes[0]
      : codes.find((code) => findCurrency(code)?.symbol === sign.trim())
}
