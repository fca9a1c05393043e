import { InviteForm } from '#core/workspaces/people/InviteForm.tsx'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { invite, roles } from './members.ts'

export const commonRoles = [
  {
    value: 'ledgra_admin',
    label: 'Admin',
    description: 'Does everything in these books, and decides who else may.',
  },
  {
    value: 'ledgra_bookkeeper',
    label: 'Bookkeeper',
    description: 'Writes and posts everything but pay and settings.',
  },
  {
    value: 'ledgra_viewer',
    label: 'Viewer',
    description: 'Reads the books and changes nothing. Pay stays hidden.',
  },
]

/** Invites into the open company's books, with one of the common roles or one of its own. */
export function InviteToBooks() {
  const company = useActiveCompany()
  const own = roles.useList(company?.id).rows
  if (!company) return null
  const invited = [
    ...commonRoles,
    ...own.map(({ id, name }) => ({
      value: id,
      label: name,
      description: 'One of your own roles.',
    })),
  ]
  return (
    <InviteForm
      roles={invited}
      defaultRole="ledgra_viewer"
      onInvite={(email, role) => invite(company.id, email, role)}
    />
  )
}
