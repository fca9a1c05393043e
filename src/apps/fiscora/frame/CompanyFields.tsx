import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { monthNames } from '#lib/day.ts'

export interface CompanyEntries {
  name: string
  base_currency: string
  fiscal_year_start: number
}

export const emptyCompany: CompanyEntries = {
  name: '',
  base_currency: 'USD',
  fiscal_year_start: 1,
}

interface CompanyFieldsProps {
  values: CompanyEntries
  onChange: (change: Partial<CompanyEntries>) => void
}

/** What a company can't do without: its name, its currency, and when its year begins. */
export function CompanyFields({ values, onChange }: CompanyFieldsProps) {
  return (
    <>
      <Field label="Company name" name="name" className="col-span-2">
        <Input
          value={values.name}
          onValueChange={(name) => onChange({ name })}
          autoComplete="organization"
          required
        />
      </Field>
      <Field label="Currency of the books">
        <CurrencyPicker
          value={values.base_currency}
          onChange={(base_currency) => onChange({ base_currency })}
        />
      </Field>
      <Field label="Fiscal year begins in">
        <Select
          value={String(values.fiscal_year_start)}
          onValueChange={(month) => onChange({ fiscal_year_start: Number(month) })}
          options={monthNames.map((label, at) => ({ value: String(at + 1), label }))}
        />
      </Field>
    </>
  )
}
