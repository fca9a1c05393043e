import { isObject, readText } from '../read.ts'
import { phoneCountries } from './phoneCountries.ts'

/** A number as typed, with the country that was chosen. */
export interface PhoneValue {
  countryCode: string
  iso: string
  number: string
}

export const isPhoneEmpty = (value: unknown): boolean =>
  !isObject(value) || readText(value.number, '').trim() === ''

/** What is wrong with a phone number, if anything. */
export function validatePhone(value: unknown): string | undefined {
  if (isPhoneEmpty(value)) return 'This field is required'
  const { countryCode, iso, number } = value as unknown as PhoneValue
  if (!countryCode) return 'Please select a country code'
  const count = number.replace(/\D/g, '').length
  if (count === 0) return 'Please enter a phone number'
  const country = phoneCountries.find((each) => each.iso === iso)
  if (!country) return undefined
  const { minLen, maxLen, name } = country
  if (count >= minLen && count <= maxLen) return undefined
  const allowed = minLen === maxLen ? minLen : `${minLen}–${maxLen}`
  return `Please enter a valid phone number (${allowed} digits for ${name})`
}

/** "+49 30 1234567" */
export const phoneText = (value: unknown): string =>
  isPhoneEmpty(value)
    ? ''
    : `${readText((value as PhoneValue).countryCode, '')} ${(value as PhoneValue).number}`.trim()
