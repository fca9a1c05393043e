import { Languages } from 'lucide-react'
import { Select } from '#core/ui/Select.tsx'
import { isRtlLanguage, proseloLanguages } from '#lib/writing/proselo.ts'
import { hasFlag, LanguageFlag } from './LanguageFlag.tsx'

const options = proseloLanguages.map(({ code, name, nativeName }) => ({
  value: code,
  label: name,
  icon: hasFlag(code) ? <LanguageFlag language={code} /> : <Languages aria-hidden />,
  detail: <span dir={isRtlLanguage(code) ? 'rtl' : 'ltr'}>{nativeName}</span>,
}))

interface PickerProps {
  value: string
  onChange: (value: string) => void
}

export const LanguagePicker = ({ value, onChange }: PickerProps) => (
  <Select
    aria-label="Language"
    options={options}
    // A code from elsewhere has no row, and is found out.
    value={proseloLanguages.some(({ code }) => code === value) ? value : 'auto'}
    onValueChange={onChange}
    placeholder="Select language"
    className="w-44"
  />
)
