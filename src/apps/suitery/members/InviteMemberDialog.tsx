/*
 * Asks for an address and a role and sends an invitation. The form checks the address, calls
 * inviteMember and reports the outcome in a toast; if no mail went out, the answer is put aside,
 * and closing the form swaps it for a second dialog with the link. So onClose reaches the parent
 * directly after a normal end, and only after the second dialog otherwise.
 */
import { type ComponentProps, useRef, useState } from 'react'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { UnsentInvitation } from '#core/workspaces/people/UnsentInvitation.tsx'
import { type OrgRole, orgRoles, roleLabels } from '#lib/organizations/roles.ts'
import { inviteMember } from '../records/organization.ts'

type Unsent = ComponentProps<typeof UnsentInvitation>

interface InviteMemberDialogProps {
  organizationId: string
  onClose: () => void
}

export function InviteMemberDialog({ organizationId, onClose }: InviteMemberDialogProps) {
  const [email, setEmail] = useState('')
  const [role, setRole] = useState<OrgRole>('member')
  // A ref and not state, because the form's onClose has to read the value that invite has just
  // written, without waiting for a render. The state below is what makes the second dialog appear.
  const letter = useRef<Unsent>(undefined)
  const [unsent, setUnsent] = useState<Unsent>()
  // Returns an object keyed by field name when the input is refused, and nothing once the request
  // has been answered.
  const invite = async () => {
    if (!email.trim()) return { email: 'Email is required' }
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email))
      return { email: 'Please enter a valid email address' }
    const address = email.toLowerCase()
    const answer = await inviteMember(organizationId, address, role)
    // An invitation that is already pending is checked first and gets its own message, whatever
    // sent says.
    if (answer.pendingInvitation) toast.info(`${address} is invited already`)
    else if (answer.sent) toast.success(`Invitation sent to ${address}`)
    else letter.current = { ...answer, email: address, link: answer.link ?? '' }
  }
  if (unsent) {
    return (
      <Dialog open onOpenChange={onClose} size="sm" title="The invitation waits">
        <DialogBody className="pb-5">
          <UnsentInvitation {...unsent} />
        </DialogBody>
      </Dialog>
    )
  }
  // The roles are offered in reverse. They are copied first because reverse works in place, and
  // orgRoles is shared with the member list, which sorts by its order.
  return (
    <FormDialog
      isAdaptive
      size="sm"
      title="Invite to Organization"
      description="Invite a workspace member to join the organization by their email address."
      submitLabel="Send Invite"
      canSubmit={email.trim() !== ''}
      onSubmit={invite}
      // Where no mail went out, the link is handed over next.
      onClose={() => (letter.current ? setUnsent(letter.current) : onClose())}
    >
      <Field label="Email address" name="email">
        <Input
          name="email"
          type="text"
          inputMode="email"
          placeholder="colleague@company.com"
          value={email}
          onValueChange={setEmail}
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
