import { cn } from '#core/ui/cn.ts'
import type { PhoneValue } from '#lib/phone/phone.ts'
import { phoneCountries } from '#lib/phone/phoneCountries.ts'
import { answerFieldClass } from './answerClass.ts'

interface PhoneInputProps {
  label: string
  value: PhoneValue | undefined
  onChange: (value: PhoneValue) => void
  defaultCountry?: string
  /** These stand first in the list. */
  priorityCountries?: readonly string[]
  placeholder?: string
  isInvalid?: boolean
}

/** A phone number with its country. */
export function PhoneInput(props: PhoneInputProps) {
  const { label, value, onChange, defaultCountry = '', priorityCountries = [] } = props
  const iso = value?.iso || defaultCountry
  const codeOf = (country: string) =>
    phoneCountries.find((each) => each.iso === country)?.dialCode ?? ''
  const change = (country: string, number: string) =>
    onChange({ iso: country, countryCode: codeOf(country), number })
  const first = priorityCountries.flatMap(
    (code) => phoneCountries.find((c) => c.iso === code) ?? [],
  )
  const rest = phoneCountries.filter((country) => !first.includes(country))
  return (
    <div dir="ltr" className="flex gap-2">
      <select
        aria-label="Country code"
        value={iso}
        onChange={(event) => change(event.target.value, value?.number ?? '')}
        className={cn(answerFieldClass, 'h-12 w-28 shrink-0 px-2')}
      >
        <option value="">+…</option>
        {[...first, ...rest].map(({ iso: code, name, dialCode }) => (
          <option key={code} value={code}>
            {dialCode} {name}
          </option>
        ))}
      </select>
      <input
        type="tel"
        autoComplete="tel-national"
        aria-label={label}
        aria-invalid={props.isInvalid || undefined}
        placeholder={props.placeholder}
        maxLength={60}
        value={value?.number ?? ''}
        onChange={(event) => change(iso, event.target.value)}
        className={cn(answerFieldClass, 'h-12 min-w-0', props.isInvalid && 'border-destructive')}
      />
    </div>
  )
}
