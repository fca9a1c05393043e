/*
 * Offers a select over the language catalogue for narrowing something to one language.
 */
import { Select } from '#core/ui/Select.tsx'
import { languageCatalogue } from '#lib/localisation/languages.ts'

interface LanguageFilterProps {
  label: string
  value: string | undefined
  onValueChange: (code: string | undefined) => void
}

const options = [
  { value: '', label: 'Any language' },
  ...languageCatalogue.map(({ code, name }) => ({ value: code, label: name })),
]

/**
 * The first option means no filter. The caller sees that as undefined, both in the value it passes
 * and in the code it gets back.
 */
export const LanguageFilter = ({ label, value, onValueChange }: LanguageFilterProps) => (
  <Select
    aria-label={label}
    className="w-36"
    options={options}
    value={value ?? ''}
    onValueChange={(code) => onValueChange(code || undefined)}
  />
)
