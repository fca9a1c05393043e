import { antiDilutionLabels, antiDilutionType } from '#lib/equity/antiDilution.ts'
import { optionsOf } from '../parts/optionsOf.ts'
import type { ShareClass } from '../records/shareClasses.ts'

export const classTypes = { common: 'Common', preferred: 'Preferred', option_pool: 'Option pool' }
export type ClassType = keyof typeof classTypes
export const classTypeOptions = optionsOf(classTypes)

export const participationOptions = optionsOf({
  non_participating: 'Non-participating',
  full: 'Full participation',
  capped: 'Capped participation',
})

export const protectionOptions = optionsOf(antiDilutionLabels)

/** What the class is paid before common shares, as short as a term sheet puts it. */
export function preferenceText(shareClass: ShareClass): string {
  const { liquidation_preference: multiple, participation_type: participation } = shareClass
  if (shareClass.class_type !== 'preferred' || multiple === 0) return '—'
  if (participation === 'non_participating') return `${multiple}×`
  const cap = participation === 'capped' ? shareClass.participation_cap : null
  return `${multiple}×, participating${cap === null ? '' : ` to ${cap}×`}`
}

/** The protection in a word or two; the full name stands in the terms. */
export const protectionText = (stored: string | null): string =>
  ({
    none: '—',
    full_ratchet: 'Full ratchet',
    broad_based_wa: 'Broad-based',
    narrow_based_wa: 'Narrow-based',
  })[antiDilutionType(stored)]
