import {
  inviteInvestor,
  removeInvestor,
  useInvestorInvitations,
} from '../../../records/investorInvitations.ts'
import { useInvestorPortalSettings } from '../../../records/investorPortal.ts'

/** Those who were let into this one company and bring their level with them, joined or not. */
export function useInvestors(companyId: string) {
  const { rows: investors } = useInvestorInvitations(companyId)
  const { portal } = useInvestorPortalSettings(companyId)
  return {
    investors,
    invite: (email: string) =>
      inviteInvestor(companyId, {
        email,
        permission: 'cap_table',
        shareholderId: null,
        portalId: portal?.id ?? null,
      }),
    withdraw: (invitationId: string) => removeInvestor(invitationId, 'Invitation withdrawn'),
  }
}
