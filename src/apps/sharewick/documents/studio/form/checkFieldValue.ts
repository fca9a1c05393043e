import { isEmail } from '#lib/email.ts'
import { readFinite } from '#lib/templates/formatValue.ts'
import type { FieldValues, TemplateVariable } from '#lib/templates/variable.ts'

/** What looks wrong about a value. It only warns: the person who fills the form decides. */
export function checkFieldValue(
  { key, variable_type }: Pick<TemplateVariable, 'key' | 'variable_type'>,
  value: unknown,
  values: FieldValues,
): string | undefined {
  if (value === null || value === undefined || value === '') return undefined
  const number = readFinite(value)
  switch (variable_type) {
    case 'email':
      return isEmail(String(value).trim()) ? undefined : "Doesn't look like a valid email"
    case 'percent':
      if (number === undefined) return 'Not a number'
      if (number < 0) return "Can't be negative"
      return number > 100 ? 'Over 100%' : undefined
    case 'number':
    case 'currency': {
      if (number === undefined) return 'Not a number'
      if (number < 0) return "Can't be negative"
      const vesting = readFinite(values.vesting_months) ?? 0
      const isTooLong = key === 'cliff_months' && vesting > 0 && number > vesting
      return isTooLong ? 'Cliff exceeds the vesting period' : undefined
    }
    case 'date': {
      const start = values.effective_date
      const follows = key === 'maturity_date' || key === 'closing_date'
      const isEarly = follows && typeof start === 'string' && start !== '' && String(value) < start
      return isEarly ? 'Before the effective date' : undefined
    }
    default:
      return undefined
  }
}
