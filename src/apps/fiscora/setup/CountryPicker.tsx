import { Combobox } from '#core/ui/Combobox.tsx'
import { countries } from '#lib/ledger/countries.ts'

const options = countries.map(({ code, name, currency }) => ({
  value: code,
  text: name,
  keywords: code,
  detail: currency,
}))

interface CountryPickerProps {
  /** Two letters, or empty. */
  value: string
  onChange: (country: string) => void
  disabled?: boolean
}

export const CountryPicker = ({ value, onChange, disabled }: CountryPickerProps) => (
  <Combobox
    options={options}
    value={value || null}
    onValueChange={onChange}
    disabled={disabled}
    placeholder="Choose a country"
    searchPlaceholder="Search countries…"
    emptyText="No country found."
  />
)
