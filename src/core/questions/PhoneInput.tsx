/*
 * Joins a country list and a number field into one value of country, dialling code and number.
 * Either control goes through change, which takes the part that was not touched from the present
 * value and looks the code up afresh, so country and code stay in step. The number is passed on as
 * it was typed.
 */
import { ChevronDown } from 'lucide-react'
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
  // An empty iso counts as none and gives way to the default. The default is merely shown at
  // first; it enters the value once something is typed or chosen.
  const iso = value?.iso || defaultCountry
  // Gives empty text for a country that the list doesn't have, and the closed field then shows
  // "+…".
  const codeOf = (country: string) =>
    phoneCountries.find((each) => each.iso === country)?.dialCode ?? ''
  const change = (country: string, number: string) =>
    onChange({ iso: country, countryCode: codeOf(country), number })
  // Keeps the order of priorityCountries; a code without a country yields an empty array, which
  // flatMap drops.
  const first = priorityCountries.flatMap(
    (code) => phoneCountries.find((c) => c.iso === code) ?? [],
  )
  // Compares the objects themselves, which works because first holds the very entries of
  // phoneCountries. Without this a country would be listed twice under the same key.
  const rest = phoneCountries.filter((country) => !first.includes(country))
  return (
    <div dir="ltr" className="flex gap-2">
      <span
        className={cn(
          answerFieldClass,
          'relative flex h-12 w-24 shrink-0 items-center justify-between px-3 has-focus-visible:outline-2 has-focus-visible:outline-ring',
        )}
      >
        {/* The list names the countries; closed, it has room for the code alone. */}
        <span aria-hidden>{codeOf(iso) || '+…'}</span>
        <ChevronDown aria-hidden className="size-4 text-muted-foreground" />
        <select
          aria-label="Country code"
          value={iso}
          onChange={(event) => change(event.target.value, value?.number ?? '')}
          className="absolute inset-0 w-full cursor-pointer text-foreground opacity-0"
        >
          <option value="">+…</option>
          {[...first, ...rest].map(({ iso: code, name, dialCode }) => (
            <option key={code} value={code}>
              {dialCode} {name}
            </option>
          ))}
        </select>
      </span>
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
