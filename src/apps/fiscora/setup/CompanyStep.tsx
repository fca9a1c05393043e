import { Collapsible } from '#core/ui/Collapsible.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { monthNames } from '#lib/day.ts'
import { findCountry, fiscalYearStartIn } from '#lib/ledger/countries.ts'
import { CountryPicker } from './CountryPicker.tsx'
import type { CompanyEntries } from './planCompany.ts'

export interface StepProps {
  entries: CompanyEntries
  onChange: (change: Partial<CompanyEntries>) => void
}

/** Who the company is. Its country says what its books are kept in. */
export const CompanyStep = ({ entries, onChange }: StepProps) => (
  <div className="grid grid-cols-2 items-start gap-4">
    <Field label="Company name" name="name" className="col-span-2">
      <Input
        value={entries.name}
        onValueChange={(name) => onChange({ name })}
        autoComplete="organization"
        autoFocus
        required
      />
    </Field>
    <Field
      label="Country"
      className="col-span-2"
      help="Sets the currency, tax rates and formats below. All of it can be changed."
    >
      <CountryPicker
        value={entries.country}
        onChange={(country) =>
          onChange({
            country,
            base_currency: findCountry(country)?.currency ?? entries.base_currency,
            fiscal_year_start: fiscalYearStartIn(country),
          })
        }
      />
    </Field>
    <Field label="Currency of the books">
      <CurrencyPicker
        value={entries.base_currency}
        onChange={(base_currency) => onChange({ base_currency })}
      />
    </Field>
    <Field label="Fiscal year begins in">
      <Select
        value={String(entries.fiscal_year_start)}
        onValueChange={(month) => onChange({ fiscal_year_start: Number(month) })}
        options={monthNames.map((label, at) => ({ value: String(at + 1), label }))}
      />
    </Field>
    <Collapsible title="Legal name, tax ID and industry" className="col-span-2">
      <div className="grid grid-cols-2 gap-4 p-0.5">
        <Field label="Legal name" optional className="col-span-2">
          <Input
            value={entries.legal_name}
            onValueChange={(legal_name) => onChange({ legal_name })}
          />
        </Field>
        <Field label="Tax ID" optional>
          <Input value={entries.tax_id} onValueChange={(tax_id) => onChange({ tax_id })} />
        </Field>
        <Field label="Industry" optional>
          <Input value={entries.industry} onValueChange={(industry) => onChange({ industry })} />
        </Field>
      </div>
    </Collapsible>
  </div>
)
