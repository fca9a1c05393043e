import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import type { CeremonyPage } from '#lib/signing/ceremony.ts'
import type { ActInCeremony } from './Ceremony.tsx'

/** The ceremony inside the app: of the signed-in person, or of the signer who was given this device. */
export function signHere(place: { document_id: string } | { in_person: string }): ActInCeremony {
  /** What a code has opened. It ends with this page, and with the signer's turn. */
  let session: string | undefined
  return async (action, values = {}) => {
    try {
      const body = { ...place, session, action, ...values } as BodyOf<'inkseal-sign-here'>
      const answer = (await callFunction('inkseal-sign-here', body)) as CeremonyPage & {
        sessionToken?: string
      }
      session = answer.sessionToken ?? session
      return answer
    } finally {
      if (!['open', 'visit', 'request_code', 'prove'].includes(action)) {
        void refreshTables([
          'inkseal_documents',
          'inkseal_signers',
          'inkseal_fields',
          'inkseal_audit_trail',
          'inkseal_in_person_sessions',
        ])
      }
    }
  }
}
