import { isEquityProduct } from '#core/start/product.tsx'
import { InviteForm } from '#core/workspaces/people/InviteForm.tsx'
import { type AccessRole, accessLevels, isGuest, worksOnRecords } from '../access.ts'
import { invite } from './invitePeople.ts'
import { useInvestors } from './useInvestors.ts'

/** Whoever isn't a guest joins the workspace, and finds more there than this company's shares. */
function elsewhere(role: AccessRole) {
  if (isGuest(role) || isEquityProduct()) return ''
  return worksOnRecords(role)
    ? ' Works in the workspace’s other apps, too.'
    : ' Reads the workspace’s other apps, too, such as its deals and notes.'
}

const levelsToInvite = () =>
  accessLevels
    .filter((level) => level.role !== 'none')
    .map(({ role, label, description }) => ({
      value: role,
      label,
      description: description + elsewhere(role),
    }))

interface InviteToCompanyProps {
  companyId: string
  onInvited?: (email: string, level: AccessRole) => void
}

/** Invites to one company, with one of its levels. */
export function InviteToCompany({ companyId, onInvited }: InviteToCompanyProps) {
  const investors = useInvestors(companyId)
  return (
    <InviteForm
      roles={levelsToInvite()}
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
