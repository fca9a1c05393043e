import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { UnsentInvitation } from '#core/workspaces/people/UnsentInvitation.tsx'
import { type OrgRole, orgRoles, roleLabels } from '#lib/organizations/roles.ts'
import { inviteMember } from '../records/organization.ts'

interface InviteMemberDialogProps {
  organizationId: string
  onClose: () => void
}

export function InviteMemberDialog({ organizationId, onClose }: InviteMemberDialogProps) {
  const [email, setEmail] = useState('')
  const [role, setRole] = useState<OrgRole>('member')
  const [unsent, setUnsent] = useState<{ email: string; link: string; isSwitchedOff?: boolean }>()
  const invite = async () => {
    if (!email.trim()) return { email: 'Email is required' }
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email))
      return { email: 'Please enter a valid email address' }
    const address = email.toLowerCase()
    const { sent, link, isSwitchedOff } = await inviteMember(organizationId, address, role)
    if (sent === false && link) {
      setUnsent({ email: address, link, isSwitchedOff })
      // Stays open, with the link to hand over.
      return { email: 'The invitation waits; no mail was sent.' }
    }
    toast.success(`Invitation sent to ${address}`)
  }
  return (
    <FormDialog
      size="sm"
      title="Invite to Organization"
      description="Invite a workspace member to join the organization by their email address."
      submitLabel="Send Invite"
      canSubmit={email.trim() !== '' && !unsent}
      onSubmit={invite}
      onClose={onClose}
    >
      {unsent && <UnsentInvitation {...unsent} />}
      <Field label="Email address" name="email">
        <Input
          name="email"
          type="text"
          inputMode="email"
          placeholder="colleague@company.com"
          value={email}
          onValueChange={(text) => {
            setEmail(text)
            setUnsent(undefined)
          }}
        />
      </Field>
      <Field label="Role">
        <Select
          value={role}
          onValueChange={setRole}
          options={[...orgRoles].reverse().map((value) => ({ value, label: roleLabels[value] }))}
        />
      </Field>
    </FormDialog>
  )
}
