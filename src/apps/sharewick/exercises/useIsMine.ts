import { useAuth } from '#core/session/AuthProvider.tsx'
import { normalizeEmail } from '#lib/email.ts'
import type { OptionGrant } from '../records/grants.ts'

/** Whether a grant was made to the person who looks at it. */
export function useIsMine() {
  const me = normalizeEmail(useAuth().user?.email)
  return (grant: Pick<OptionGrant, 'recipient_email'> | undefined): boolean =>
    me !== '' && normalizeEmail(grant?.recipient_email) === me
}
