interface PayrollCountry {
  name: string
  currency: string
  /** The code under which banks of the country know each other, beside an account that has no IBAN. */
  clearingCode?: string
  /** In which format its banks take payrolls. */
  bankFile: 'ACH' | 'SEPA' | 'WPS'
}

export type PayrollCountryCode = 'US' | 'IN' | 'UK' | 'AE' | 'SA'

/** Where pay can be worked out. Anywhere else a pay run is refused, so that nobody is paid untaxed. */
export const payrollCountries: Record<PayrollCountryCode, PayrollCountry> = {
  US: { name: 'United States', currency: 'USD', clearingCode: 'USABA', bankFile: 'ACH' },
  IN: { name: 'India', currency: 'INR', clearingCode: 'INFSC', bankFile: 'SEPA' },
  UK: { name: 'United Kingdom', currency: 'GBP', clearingCode: 'GBDSC', bankFile: 'SEPA' },
  AE: { name: 'United Arab Emirates', currency: 'AED', bankFile: 'WPS' },
  SA: { name: 'Saudi Arabia', currency: 'SAR', bankFile: 'SEPA' },
}

export const payrollCountryCodes = Object.keys(payrollCountries) as PayrollCountryCode[]

/** A code as payroll writes it: the United Kingdom is "UK", also where others say "GB". */
export function countryCode(code: string): string {
  const upper = code.trim().toUpperCase()
  return upper === 'GB' ? 'UK' : upper
}

/** A country by its code or its name, or nothing where pay can't be worked out. */
export function findPayrollCountry(text: unknown): PayrollCountryCode | undefined {
  if (typeof text !== 'string') return undefined
  const code = countryCode(text)
  return payrollCountryCodes.find(
    (known) => known === code || payrollCountries[known].name.toUpperCase() === code,
  )
}

/** Where a company pays its people unless they say otherwise: at its address, else where its currency is from. */
export const companyPayrollCountry = (
  addressCountry: unknown,
  currency: string,
): PayrollCountryCode | undefined =>
  findPayrollCountry(addressCountry) ??
  payrollCountryCodes.find((code) => payrollCountries[code].currency === currency)

export const payFrequencies = {
  monthly: { label: 'Monthly', perYear: 12 },
  semimonthly: { label: 'Twice a month', perYear: 24 },
  biweekly: { label: 'Every two weeks', perYear: 26 },
  weekly: { label: 'Weekly', perYear: 52 },
}
export type PayFrequency = keyof typeof payFrequencies
