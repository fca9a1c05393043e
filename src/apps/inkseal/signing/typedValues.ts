import { readObject } from '#lib/read.ts'
import type { CeremonyPage } from '#lib/signing/ceremony.ts'
import { isSignedByHand } from '#lib/signing/fieldTypes.ts'
import type { FieldValue } from './useSigningCeremony.ts'

type Values = Readonly<Record<string, FieldValue>>

/** Of this signer, and of the form as they see it: what was typed for another one isn't put back. */
const keyOf = ({ signer, form }: CeremonyPage) => `typed ${signer?.id} ${form}`

/** Keeps what a signer has typed for as long as the tab is open, so that a reload loses nothing. */
export function keepTyped(page: CeremonyPage, values: Values): void {
  const typed = (page.fields ?? []).flatMap(({ id, field_type }) =>
    isSignedByHand(field_type) || field_type === 'date_signed' ? [] : [[id, values[id]]],
  )
  try {
    sessionStorage.setItem(keyOf(page), JSON.stringify(Object.fromEntries(typed)))
  } catch {
    // Full, or forbidden: signing goes on without it.
  }
}

export function readTyped(page: CeremonyPage): Values {
  try {
    return readObject(JSON.parse(sessionStorage.getItem(keyOf(page)) ?? '{}')) as Values
  } catch {
    return {}
  }
}

export const forgetTyped = (page: CeremonyPage): void => sessionStorage.removeItem(keyOf(page))
