export interface Currency {
  /** Three capital letters. */
  code: string
  name: string
  /** What stands before an amount; the code itself where people write the code. */
  symbol: string
  flag: string
}

/** Signs that people read at once, without mistaking one dollar for another. */
const symbols: Record<string, string> = {
  USD: '$',
  EUR: '€',
  GBP: '£',
  INR: '₹',
  SGD: 'S$',
  AUD: 'A$',
  BRL: 'R$',
  CAD: 'CA$',
  CNY: 'CN¥',
  HKD: 'HK$',
  ILS: '₪',
  JPY: '¥',
  KRW: '₩',
  MXN: 'MX$',
  NZD: 'NZ$',
  PHP: '₱',
  TWD: 'NT$',
  VND: '₫',
}

const mostUsed = ['USD', 'EUR', 'GBP', 'AED', 'SAR', 'INR', 'SGD']

/** Still known to the platform, but no longer money that anyone pays with. */
const retired = new Set(['ANG', 'BGN', 'CUC', 'HRK', 'SLL', 'SVC', 'XDR', 'XSU', 'ZWL'])

/** A currency code begins with its country's code, except for the shared ones that begin with X. */
function flagOf(code: string): string {
  if (code.startsWith('X')) return '🌐'
  const letters = [...code.slice(0, 2)].map((letter) => 0x1f1e6 + letter.charCodeAt(0) - 65)
  return String.fromCodePoint(...letters)
}

const names = new Intl.DisplayNames('en', { type: 'currency' })

/** Every currency in use: the most used ones first, then by code. */
export const currencyTable: readonly Currency[] = [
  ...new Set([...mostUsed, ...Intl.supportedValuesOf('currency')]),
]
  .filter((code) => !retired.has(code))
  .map((code) => ({
    code,
    name: names.of(code) ?? code,
    symbol: symbols[code] ?? code,
    flag: flagOf(code),
  }))

const byCode = new Map(currencyTable.map((currency) => [currency.code, currency]))

/** The code in capital letters, or nothing when the value can't be one. */
export function normalizeCurrencyCode(value: unknown): string | undefined {
  const code = typeof value === 'string' ? value.trim().toUpperCase() : ''
  return /^[A-Z]{3}$/.test(code) ? code : undefined
}

export function findCurrency(code: string): Currency | undefined {
  return byCode.get(code.toUpperCase())
}

export function currencySymbolFor(code: string): string {
  return findCurrency(code)?.symbol ?? code
}

/** How many digits the smallest unit of a currency takes: two for most, none for the yen. */
export function currencyDigits(code: string): number {
  try {
    const options = { style: 'currency', currency: code } as const
    return new Intl.NumberFormat('en', options).resolvedOptions().maximumFractionDigits ?? 2
  } catch {
    return 2
  }
}

/** The digits in which a ledger keeps amounts: cents, whole yen, and the thousandths of a dinar. */
export const bookedDigits = (code: string): number => Math.min(3, currencyDigits(code))

/** What rounding may leave over between a payment and what is due: a cent, or a thousandth of a dinar. */
export const smallestAmount = (code: string): number => 10 ** -Math.max(2, bookedDigits(code))
