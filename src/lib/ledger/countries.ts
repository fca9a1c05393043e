/** Which countries pay with which money. */
const countriesByCurrency: Record<string, string> = {
  EUR: 'AD AT AX BE BG BL CY DE EE ES FI FR GF GP GR HR IE IT LT LU LV MC ME MF MQ MT NL PM PT RE SI SK SM VA XK YT',
  USD: 'AS BQ EC FM GU IO MH MP PR PW SV TC TL US VG VI ZW',
  GBP: 'GB GG IM JE',
  AUD: 'AU CC CX KI NF NR TV',
  CHF: 'CH LI',
  DKK: 'DK FO GL',
  ILS: 'IL PS',
  NOK: 'NO SJ',
  NZD: 'CK NU NZ PN TK',
  MAD: 'EH MA',
  XAF: 'CF CG CM GA GQ TD',
  XCD: 'AG AI DM GD KN LC MS VC',
  XCG: 'CW SX',
  XOF: 'BF BJ CI GW ML NE SN TG',
  XPF: 'NC PF WF',
}
/** The other codes begin with the code of their country, with few exceptions. */
const ownCurrencies =
  'AED AFN ALL AMD AOA ARS AWG AZN BAM BBD BDT BHD BIF BMD BND BOB BRL BSD BTN BWP BYN BZD CAD CDF CLP CNY COP CRC CUP CVE CZK DJF DOP DZD EGP ERN ETB FJD FKP GEL GHS GIP GMD GNF GTQ GYD HKD HNL HTG HUF IDR INR IQD IRR ISK JMD JOD JPY KES KGS KHR KMF KPW KRW KWD KYD KZT LAK LBP LKR LRD LSL LYD MDL MGA MKD MMK MNT MOP MRU MUR MVR MWK MXN MYR MZN NAD NGN NIO NPR OMR PEN PGK PHP PKR PLN PYG QAR RON RSD RUB RWF SAR SBD SCR SDG SEK SGD SHP SLE SOS SRD SSP STN SYP SZL THB TJS TMT TND TOP TRY TTD TWD TZS UAH UGX UYU UZS VES VND VUV WST YER ZAR ZMW'

const currencyOf = new Map<string, string>([
  ...ownCurrencies.split(' ').map((code) => [code.slice(0, 2), code] as const),
  ...Object.entries(countriesByCurrency).flatMap(([currency, countries]) =>
    countries.split(' ').map((country) => [country, currency] as const),
  ),
])

const names = new Intl.DisplayNames('en', { type: 'region' })

export interface Country {
  /** Two capital letters. */
  code: string
  name: string
  currency: string
}

export const countries: readonly Country[] = [...currencyOf]
  .map(([code, currency]) => ({ code, name: names.of(code) ?? code, currency }))
  .sort((a, b) => a.name.localeCompare(b.name))

export const findCountry = (code: unknown): Country | undefined =>
  countries.find((country) => country.code === code)

/** The country of a company's seat as people write it: "England & Wales", "Ireland", "Delaware". */
export function countryOfSeat(seat: string): string {
  const parts = seat.toLowerCase().split(/[,(]/)
  const names = (place: string) =>
    parts.some((part) => part.trim() === place || part.trim().startsWith(`${place} `))
  if (['england', 'wales', 'scotland', 'northern ireland', 'uk'].some(names)) return 'GB'
  if (['uae', 'dubai', 'abu dhabi'].some(names)) return 'AE'
  // What names no country is a state of the one that has many.
  return countries.find(({ name }) => names(name.toLowerCase()))?.code ?? 'US'
}

/** The month in which most companies of a country begin their year, where that isn't January. */
const fiscalYears: Record<string, number> = {
  AU: 7,
  BD: 7,
  EG: 7,
  HK: 4,
  IN: 4,
  JP: 4,
  KE: 7,
  NP: 7,
  NZ: 4,
  PK: 7,
  ZA: 3,
}
export const fiscalYearStartIn = (country: string): number => fiscalYears[country] ?? 1

export interface StarterTaxRate {
  name: string
  /** Percent. */
  rate: number
  tax_class: 'standard' | 'reduced' | 'zero'
  tax_type: 'vat' | 'gst' | 'sales_tax'
  region: string
  is_default: boolean
}

/**
 * The rates of each country's tax on sales, the usual one first, as they stood in September 2026: in Europe
 * those of the Commission's tax database, without the rates of single regions. Where rates are set by states or
 * cities, as in the United States, companies add their own.
 */
const taxRates: Record<string, readonly [type: 'vat' | 'gst', ...rates: number[]]> = {
  AD: ['vat', 4.5, 2.5, 1],
  AE: ['vat', 5],
  AL: ['vat', 20, 10, 6],
  AT: ['vat', 20, 13, 10, 4.9],
  AU: ['gst', 10],
  BA: ['vat', 17],
  BE: ['vat', 21, 12, 6],
  BG: ['vat', 20, 9],
  BH: ['vat', 10],
  CA: ['gst', 5],
  CH: ['vat', 8.1, 3.8, 2.6],
  CY: ['vat', 19, 9, 5, 3],
  CZ: ['vat', 21, 12],
  DE: ['vat', 19, 7],
  DK: ['vat', 25],
  EE: ['vat', 24, 13, 9],
  ES: ['vat', 21, 10, 4],
  FI: ['vat', 25.5, 13.5, 10],
  FR: ['vat', 20, 10, 5.5, 2.1],
  GB: ['vat', 20, 5],
  GE: ['vat', 18],
  GR: ['vat', 24, 13, 6],
  HR: ['vat', 25, 13, 5],
  HU: ['vat', 27, 18, 5],
  IE: ['vat', 23, 13.5, 9],
  IL: ['vat', 18],
  IN: ['gst', 18, 5],
  IS: ['vat', 24, 11],
  IT: ['vat', 22, 10, 5, 4],
  JP: ['vat', 10, 8],
  KR: ['vat', 10],
  LI: ['vat', 8.1, 3.8, 2.6],
  LT: ['vat', 21, 12, 5],
  LU: ['vat', 17, 14, 8, 3],
  LV: ['vat', 21, 12, 5],
  MC: ['vat', 20, 10, 5.5, 2.1],
  MD: ['vat', 20, 8],
  ME: ['vat', 21, 15, 7],
  MK: ['vat', 18, 10, 5],
  MT: ['vat', 18, 7, 5],
  MX: ['vat', 16],
  NL: ['vat', 21, 9],
  NO: ['vat', 25, 15, 12],
  NZ: ['gst', 15],
  OM: ['vat', 5],
  PL: ['vat', 23, 8, 5],
  PT: ['vat', 23, 13, 6],
  RO: ['vat', 21, 11],
  RS: ['vat', 20, 10],
  SA: ['vat', 15],
  SE: ['vat', 25, 12, 6],
  SG: ['gst', 9],
  SI: ['vat', 22, 9.5, 5],
  SK: ['vat', 23, 19, 5],
  TR: ['vat', 20, 10, 1],
  UA: ['vat', 20, 14, 7],
  XK: ['vat', 18, 8],
  ZA: ['vat', 15],
}

/** The tax rates with which a company of a country starts; the last one is for what isn't taxed. */
export function starterTaxRates(country: string): StarterTaxRate[] {
  const [type, ...rates] = taxRates[country] ?? []
  if (!type) {
    return [
      {
        name: 'No tax',
        rate: 0,
        tax_class: 'zero',
        tax_type: 'sales_tax',
        region: country,
        is_default: true,
      },
    ]
  }
  return [...rates, 0].map((rate, at) => ({
    name: `${type.toUpperCase()} ${rate}%`,
    rate,
    tax_class: at === 0 ? 'standard' : rate === 0 ? 'zero' : 'reduced',
    tax_type: type,
    region: country,
    is_default: at === 0,
  }))
}

/** Under which rules a country's tax authority takes invoices, where there are any that we know. */
const invoicingRegimes: Record<string, string> = { SA: 'sa_zatca' }
export const invoicingRegimeIn = (country: string): string | undefined => invoicingRegimes[country]
