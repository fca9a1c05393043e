import { useMemo } from 'react'
import { normalizeEmail } from '../../frame/settings/access.ts'
import { useWorkspaceMembers } from '../../frame/settings/people/useWorkspaceMembers.ts'
import { useSafes } from '../../records/safes.ts'
import { useShareholders } from '../../records/shareholders.ts'
import { collectInvestorInviteCandidates } from './collectInvestorInviteCandidates.ts'
import { useInvestorInvitations } from './investorInvitations.ts'

/** Who may look in, who is invited, and who on the cap table is neither. */
export function useInvestorAccess(companyId: string) {
  const invitations = useInvestorInvitations(companyId)
  const { members, query: membersQuery } = useWorkspaceMembers()
  const { shareholders, query: holdersQuery } = useShareholders(companyId)
  const { safes, query: safesQuery } = useSafes(companyId)
  const queries = [invitations.query, membersQuery, holdersQuery, safesQuery]
  const isComplete = queries.every(({ data }) => data !== undefined)

  const data = useMemo(() => {
    if (!isComplete) return undefined
    const memberByEmail = new Map(members.map((member) => [normalizeEmail(member.email), member]))
    return {
      pending: invitations.rows.filter(({ email }) => !memberByEmail.has(email)),
      admitted: invitations.rows.flatMap((invitation) => {
        const member = memberByEmail.get(invitation.email)
        return member?.workspaceRole === 'guest' ? [{ invitation, member }] : []
      }),
      candidates: collectInvestorInviteCandidates({
        shareholders: shareholders.filter(({ archived_at }) => !archived_at),
        safes,
        knownEmails: [...memberByEmail.keys(), ...invitations.rows.map(({ email }) => email)],
      }),
    }
  }, [isComplete, members, invitations.rows, shareholders, safes])

  return {
    data,
    error: queries.find(({ error }) => error)?.error ?? null,
    refetch: () => Promise.all(queries.map(({ refetch }) => refetch())),
  }
}
