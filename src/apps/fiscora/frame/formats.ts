import { format, parseISO } from 'date-fns'
import { useMemo } from 'react'
import type { Day } from '#lib/day.ts'
import { formatCurrencyValue } from '#lib/money.ts'
import { readObject, readOneOf } from '#lib/read.ts'
import type { FinanceCompany } from './companies.ts'
import { useActiveCompany } from './useCompanies.ts'

/** A locale for each way in which a company can write its numbers. */
const locales = {
  '1,234.56': 'en-US',
  '1.234,56': 'de-DE',
  '1 234,56': 'fr-FR',
  "1'234.56": 'de-CH',
}
const dateFormats = [
  'MM/dd/yyyy',
  'dd/MM/yyyy',
  'yyyy-MM-dd',
  'dd MMM yyyy',
  'MMM d, yyyy',
] as const

/** How a company writes money, numbers and days. */
export function financeFormats(company: FinanceCompany | null) {
  const own = readObject(readObject(company?.settings).locale)
  const numbers = readOneOf(
    own.number_format,
    Object.keys(locales) as (keyof typeof locales)[],
    '1,234.56',
  )
  const locale = locales[numbers]
  const dateFormat = readOneOf(own.date_format, dateFormats, 'MMM d, yyyy')
  const currency = company?.base_currency || 'USD'
  return {
    locale,
    currency,
    isMonthFirst: dateFormat.startsWith('M'),
    /** In the record's own currency, else the company's. */
    money: (amount: number, own?: string | null) =>
      formatCurrencyValue(amount, own || currency, { locale }),
    day: (day: Day) => format(parseISO(day), dateFormat),
  }
}

export function useFinanceFormats() {
  const company = useActiveCompany()
  return useMemo(() => financeFormats(company), [company])
}
