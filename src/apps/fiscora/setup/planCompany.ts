import { findAccountTemplate } from '#lib/ledger/accountTemplates.ts'
import { invoicingRegimeIn, starterTaxRates } from '#lib/ledger/countries.ts'
import type { BusinessAnswers } from '#lib/ledger/financeSettings.ts'
import { defaultInvoiceDesign, invoiceDesignTemplates } from '#lib/ledger/invoiceDesign.ts'
import { localeDefaults, localeOfCountry } from '#lib/ledger/localeSettings.ts'
import { presetFromAnswers } from './preset.ts'

/** What someone says of a company while setting it up. */
export interface CompanyEntries {
  name: string
  legal_name: string
  industry: string
  tax_id: string
  base_currency: string
  /** 1 is January. */
  fiscal_year_start: number
  /** Two letters, or empty. */
  country: string
  invoiceTemplate: string
  coaTemplateKey: string
  answers: BusinessAnswers
}

const filled = (text: string) => text.trim() || undefined

/** Everything with which a company begins, as `ledgra_set_up_company` takes it. */
export function planCompany(entries: CompanyEntries, completedAt = new Date().toISOString()) {
  const { country, answers } = entries
  const design = invoiceDesignTemplates.find(({ id }) => id === entries.invoiceTemplate)
  const regime = invoicingRegimeIn(country)
  return {
    company: {
      name: entries.name.trim(),
      legal_name: filled(entries.legal_name),
      industry: filled(entries.industry),
      tax_id: filled(entries.tax_id),
      base_currency: entries.base_currency,
      fiscal_year_start: Math.trunc(entries.fiscal_year_start),
      ...(country && { address: { country } }),
      settings: {
        onboarding: { version: 1, answers, completedAt },
        invoice_design: {
          ...defaultInvoiceDesign,
          ...(design && {
            templateId: design.id,
            accentColor: design.defaultAccent,
            font: design.defaultFont,
          }),
        },
        ...(regime && { einvoicing: { regime, vatNumber: '', sellerName: '' } }),
        ...(country && { locale: { ...localeDefaults, ...localeOfCountry(country) } }),
      },
    },
    accounts: findAccountTemplate(entries.coaTemplateKey)?.accounts ?? [],
    taxRates: starterTaxRates(country),
    modules: presetFromAnswers(answers).moduleEnabled,
  }
}
