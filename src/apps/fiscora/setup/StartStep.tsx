import { Check } from 'lucide-react'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { monthNames } from '#lib/day.ts'
import { accountTemplates, findAccountTemplate } from '#lib/ledger/accountTemplates.ts'
import { starterTaxRates } from '#lib/ledger/countries.ts'
import { invoiceDesignTemplates } from '#lib/ledger/invoiceDesign.ts'
import { plural } from '#lib/text.ts'
import type { StepProps } from './CompanyStep.tsx'
import { presetFromAnswers } from './preset.ts'

/** What the company will begin with, and the two choices that are left. */
export function StartStep({ entries, onChange }: StepProps) {
  const chart = findAccountTemplate(entries.coaTemplateKey)
  const summary = [
    `${plural(chart?.accounts.length ?? 0, 'account')}, in ${entries.base_currency}, with a year from ${monthNames[entries.fiscal_year_start - 1]}`,
    `Tax rates: ${starterTaxRates(entries.country)
      .map(({ name }) => name)
      .join(', ')}`,
    ...presetFromAnswers(entries.answers).summary,
  ]
  return (
    <div className="flex flex-col gap-6">
      <section>
        <h2 className="mb-2 font-medium">Chart of accounts</h2>
        <OptionCardPicker
          aria-label="Chart of accounts"
          value={entries.coaTemplateKey}
          onChange={(coaTemplateKey) => onChange({ coaTemplateKey })}
          options={accountTemplates.map(({ key, name, description }) => ({
            value: key,
            label: name,
            description,
          }))}
        />
      </section>
      <section>
        <h2 className="mb-2 font-medium">Look of your invoices</h2>
        <OptionCardPicker
          aria-label="Look of your invoices"
          value={entries.invoiceTemplate}
          onChange={(invoiceTemplate) => onChange({ invoiceTemplate })}
          options={invoiceDesignTemplates.map(({ id, name, description }) => ({
            value: id,
            label: name,
            description,
          }))}
        />
      </section>
      <section>
        <h2 className="mb-2 font-medium">You begin with</h2>
        <ul className="flex flex-col gap-1.5">
          {summary.map((sentence) => (
            <li key={sentence} className="flex gap-2">
              <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
              {sentence}
            </li>
          ))}
        </ul>
      </section>
    </div>
  )
}
