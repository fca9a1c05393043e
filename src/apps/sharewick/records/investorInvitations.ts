import type { Row } from '#core/data/client.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** An investor who was let in; until the person joins the workspace, the invitation is pending. */
export type InvestorInvitation = Row<'sharewick_investor_invitations'>

const invitationRecords = defineRecords({
  table: 'sharewick_investor_invitations',
  key: 'sharewick-investor-invitations',
  scope: 'company_id',
  order: [['created_at', 'desc']],
})
export const useInvestorInvitations = invitationRecords.useList

/** What an investor may see of the company. */
export const permissionLabels: Record<string, string> = {
  own_holdings: 'Own holdings',
  cap_table: 'Cap table',
}

export interface InvitedInvestor {
  email: string
  shareholderId: string | null
  permission: 'own_holdings' | 'cap_table'
  portalId: string | null
}

const changes = [
  'sharewick_investor_invitations',
  'sharewick_settings',
  'workspace_invitations',
  'workspace_members',
] as const

/**
 * Invites, or invites again. `sent` is false without a mail server: the link is then to be handed
 * over.
 */
export const inviteInvestor = (companyId: string, investor: InvitedInvestor) =>
  write({
    run: () =>
      callFunction('sharewick-invite-investor', {
        companyId,
        ...investor,
      }),
    changes,
  })

export const removeInvestor = (invitationId: string, success: string) =>
  write({
    run: () => callDatabase('sharewick_remove_investor', { p_invitation_id: invitationId }),
    changes,
    success,
  })
