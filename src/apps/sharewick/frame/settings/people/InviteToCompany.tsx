import { InviteForm } from '#core/workspaces/people/InviteForm.tsx'
import { type AccessRole, accessLevels, isGuest } from '../access.ts'
import { invite } from './invitePeople.ts'
import { useInvestors } from './useInvestors.ts'

const levels = accessLevels
  .filter((level) => level.role !== 'none')
  .map(({ role, ...level }) => ({ value: role, ...level }))

interface InviteToCompanyProps {
  companyId: string
  onInvited?: (email: string, level: AccessRole) => void
}

/** Invites to one company, with one of its levels. */
export function InviteToCompany({ companyId, onInvited }: InviteToCompanyProps) {
  const investors = useInvestors(companyId)
  return (
    <InviteForm
      roles={levels}
      defaultRole="auditor"
      onInvite={async (email, level) => {
        const answer = isGuest(level)
          ? await investors.invite(email, level)
          : await invite(companyId, email, level)
        onInvited?.(email, level)
        return answer
      }}
    />
  )
}
