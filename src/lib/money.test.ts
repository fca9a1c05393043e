/*
 * Checks how amounts become text: in full, shortened with the code in front, and shortened with
 * the locale's own sign. The last test looks at the currency table behind them: unique codes,
 * their order, and lookups that ignore case.
 */
import { describe, expect, it } from 'vitest'
import { currencySymbolFor, currencyTable, findCurrency } from './currency.ts'
import { formatCurrencyValue, type MoneyOptions, shortCurrencyValue } from './money.ts'

describe('money as text', () => {
  const western: MoneyOptions = { compact: true }
  const indian: MoneyOptions = { compact: true, numberSystem: 'indian' }
  // The unit is chosen before rounding, so 999,999 becomes 1000K and not 1.0M. The compact form
  // compares the signed amount, so a negative one is written out in full. A name that Intl rejects
  // as a currency, such as points, is put before a plain number.
  it.each<[number, string, MoneyOptions, string]>([
    [1_000_000, 'usd', western, 'USD 1.0M'],
    [1_150_000, 'USD', western, 'USD 1.2M'],
    [999_999, 'USD', western, 'USD 1000K'],
    [999, 'USD', western, 'USD 999'],
    [0.1 + 0.2, 'USD', western, 'USD 0.3'],
    [0.000_000_1, 'USD', western, 'USD 0.0000001'],
    [-5_000_000, 'USD', western, 'USD -5000000'],
    [2_500_000, 'INR', indian, 'INR 25.0L'],
    [12_000_000, 'INR', indian, 'INR 1.2Cr'],
    [1234.567, 'USD', {}, '$1,234.57'],
    [2_500_000, 'INR', { locale: 'en-IN' }, '₹25,00,000.00'],
    [1234.5, 'points', {}, 'points 1,234.5'],
  ])('%d %s %o is %s', (amount, currency, options, text) => {
    expect(formatCurrencyValue(amount, currency, options)).toBe(text)
  })
})

// The unit follows the last digit, not the end of the text, which puts K before the space and the
// euro sign in German. Here the size is compared without its sign, so -20,000 is shortened too.
// Marks keep up to two decimals but drop empty ones.
it.each<[number, string, NonNullable<Parameters<typeof shortCurrencyValue>[2]>, string]>([
  [32_300_000, 'USD', {}, '$32.3M'],
  [1500, 'EUR', { locale: 'de-DE' }, '2K\u00a0€'],
  [2_500_000, 'INR', { locale: 'en-IN', numberSystem: 'indian' }, '₹25.0L'],
  [-20_000, 'USD', {}, '-$20K'],
  [999.5, 'USD', {}, '$999.50'],
  [1500, 'EUR', { isMark: true }, '€1.5K'],
  [3000, 'EUR', { isMark: true }, '€3K'],
  [0, 'EUR', { isMark: true }, '€0'],
])('%d %s %o is %s in a headline, with the sign that the whole amount has', (...args) => {
  const [amount, currency, options, text] = args
  expect(shortCurrencyValue(amount, currency, options)).toBe(text)
})

it('knows every currency once, with the most used first', () => {
  const codes = currencyTable.map(({ code }) => code)
  expect(new Set(codes).size).toBe(codes.length)
  expect(codes.slice(0, 3)).toEqual(['USD', 'EUR', 'GBP'])
  expect(findCurrency('sar')).toMatchObject({ code: 'SAR', name: 'Saudi Riyal', flag: '🇸🇦' })
  // A code without a known symbol stands for itself.
  expect([currencySymbolFor('sgd'), currencySymbolFor('XYZ')]).toEqual(['S$', 'XYZ'])
})
