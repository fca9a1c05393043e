import { useMemo } from 'react'
import { useNotation, type Writers } from '#core/ui/notation.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { readOneOf } from '#lib/read.ts'
import type { FinanceCompany } from './companies.ts'
import { useActiveCompany } from './useCompanies.ts'

/** How the workspace writes figures and days, with the currency of a company. */
export function financeFormats(company: FinanceCompany | null, writers: Writers) {
  const currency = company?.base_currency || 'USD'
  return {
    ...writers,
    currency,
    /** How the amounts and taxes of documents are rounded. */
    rounding: readOneOf(
      readFinanceSettings(company?.settings, 'preferences').rounding,
      ['half_up', 'half_even', 'down', 'up'],
      'half_up',
    ),
    /** Whether amounts below zero are shown in red, as `Amount` does. */
    isRed: writers.notation.negative_style === 'red',
    /** In the record's own currency, else the company's. */
    money: (amount: number, foreign?: string | null) => writers.money(amount, foreign || currency),
    price: (amount: number, foreign?: string | null) => writers.price(amount, foreign || currency),
    /** What a piece of stock is worth on average. */
    cost: (value: number) => writers.figure(value, 4),
  }
}

export type FinanceFormats = ReturnType<typeof financeFormats>

export function useFinanceFormats() {
  const company = useActiveCompany()
  const writers = useNotation()
  return useMemo(() => financeFormats(company, writers), [company, writers])
}
