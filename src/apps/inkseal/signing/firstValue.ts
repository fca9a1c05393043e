import { localToday } from '#lib/day.ts'
import type { CeremonyField, CeremonyPage } from '#lib/signing/ceremony.ts'
import type { FieldValue } from './useSigningCeremony.ts'

/** What a field says before the signer touches it. */
export function firstValue(field: CeremonyField, signer: CeremonyPage['signer']): FieldValue {
  if (field.field_type === 'date_signed') return localToday()
  if (field.field_type === 'checkbox') return field.default_value === 'true'
  if (field.default_value) return field.default_value
  if (field.field_type === 'name') return signer?.name ?? ''
  if (field.field_type === 'email') return signer?.email ?? ''
  return ''
}
