import { normalizeEmail } from '#lib/email.ts'
import { joinQueries } from '../../parts/joinQueries.ts'
import { useInvestorInvitations } from '../../records/investorInvitations.ts'
import { useSafes } from '../../records/safes.ts'
import { useShareholders } from '../../records/shareholders.ts'
import { useWorkspaceMembers } from '../../records/workspaceMembers.ts'
import { collectInvestorInviteCandidates } from './collectInvestorInviteCandidates.ts'

const isCurrent = (record: { archived_at: string | null }) => !record.archived_at

/** Who may look in, who is invited, and who on the cap table is neither. */
export function useInvestorAccess(companyId: string) {
  const { data: lists, ...state } = joinQueries([
    useInvestorInvitations(companyId).query,
    useWorkspaceMembers().query,
    useShareholders(companyId).query,
    useSafes(companyId).query,
  ])
  if (!lists) return { ...state, data: undefined }
  const [invitations, members, shareholders, safes] = lists
  const memberByEmail = new Map(members.map((member) => [normalizeEmail(member.email), member]))
  const data = {
    pending: invitations.filter(({ email }) => !memberByEmail.has(email)),
    admitted: invitations.flatMap((invitation) => {
      const member = memberByEmail.get(invitation.email)
      return member?.workspaceRole === 'guest' ? [{ invitation, member }] : []
    }),
    candidates: collectInvestorInviteCandidates({
      shareholders: shareholders.filter(isCurrent),
      safes: safes.filter(isCurrent),
      knownEmails: [...memberByEmail.keys(), ...invitations.map(({ email }) => email)],
    }),
  }
  return { ...state, data }
}
