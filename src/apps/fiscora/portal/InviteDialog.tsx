import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import {
  inviteExpiryDays,
  isValidPortalEmail,
  type PortalType,
  portalTypes,
} from '#lib/ledger/portalAccess.ts'
import { financeToast } from '../kit/financeToast.ts'
import { ContactPicker, type FinanceContact } from '../trade/ContactPicker.tsx'
import { inviteToPortal } from './portalAccess.ts'

interface InviteDialogProps {
  companyId: string
  /** Without a mail server, someone hands over the link. */
  onUnsent: (link: string) => void
  onClose: () => void
}

const types = Object.entries(portalTypes).map(([value, label]) => ({
  value: value as PortalType,
  label,
}))

/** Invites a customer, a vendor or an accountant, and opens the portal that they are to enter. */
export function InviteDialog({ companyId, onUnsent, onClose }: InviteDialogProps) {
  const [type, setType] = useState<PortalType>('client')
  const [contact, setContact] = useState<FinanceContact | null>(null)
  const [email, setEmail] = useState('')
  const [scope, setScope] = useState('')
  const [days, setDays] = useState('14')
  const isAccountant = type === 'accountant'

  const submit = async () => {
    if (!isAccountant && !contact) return { contact: 'Choose whose papers they see.' }
    if (!isValidPortalEmail(email)) return { email: 'That is no e-mail address.' }
    const { sent, url } = await inviteToPortal(companyId, {
      email,
      portal_type: type,
      contact_id: isAccountant ? null : contact!.id,
      accountant_scope: isAccountant ? scope : '',
      days: inviteExpiryDays(days),
    })
    if (sent) financeToast.success(`Invitation sent to ${email.trim()}`)
    else onUnsent(url)
  }

  return (
    <FormDialog
      title="Invite to the portal"
      submitLabel="Send invitation"
      size="sm"
      onSubmit={submit}
      onClose={onClose}
    >
      <SegmentedControl
        label="Who"
        options={types}
        value={type}
        onValueChange={(next) => {
          setType(next)
          setContact(null)
        }}
      />
      {!isAccountant && (
        <Field
          label={type === 'client' ? 'Customer' : 'Vendor'}
          name="contact"
          help="They see the papers of this contact, and nobody else’s."
        >
          <ContactPicker
            key={type}
            kind={type === 'client' ? 'customer' : 'vendor'}
            value={contact?.id ?? null}
            onValueChange={(chosen) => {
              setContact(chosen)
              if (chosen?.email) setEmail(chosen.email)
            }}
          />
        </Field>
      )}
      <Field label="E-mail" name="email" help="The link and the access codes go there.">
        <Input type="email" required value={email} onValueChange={setEmail} />
      </Field>
      {isAccountant && (
        <Field label="What for" help="They see the trial balance.">
          <Input placeholder="Year-end 2026" value={scope} onValueChange={setScope} />
        </Field>
      )}
      <Field label="The invitation holds for">
        <NumericInput value={days} step="1" suffix="days" onChange={setDays} />
      </Field>
    </FormDialog>
  )
}
