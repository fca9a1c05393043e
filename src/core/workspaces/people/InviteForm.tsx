import { type ComponentProps, type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { isEmail, normalizeEmail } from '#lib/email.ts'
import { isOnlyForThisMachine } from '#lib/ownPages.ts'
import { UnsentInvitation } from './UnsentInvitation.tsx'

interface InviteFormProps<Role extends string> {
  /** What an app lets people do in it. */
  roles: readonly { value: Role; label: string; description?: ReactNode }[]
  defaultRole: Role
  /** What has to be settled first; false when it isn't. */
  before?: () => Promise<boolean>
  /** Gives the role and invites; tells whether the mail went out, and the link in it. */
  onInvite: (
    email: string,
    role: Role,
  ) => Promise<{ sent: boolean; link: string; isSwitchedOff?: boolean; isLater?: boolean }>
}

/** Invites someone by e-mail into an app, with one of its roles. */
export function InviteForm<Role extends string>({
  roles,
  defaultRole,
  before,
  onInvite,
}: InviteFormProps<Role>) {
  const [email, setEmail] = useState('')
  const [role, setRole] = useState(defaultRole)
  const [unsent, setUnsent] = useState<ComponentProps<typeof UnsentInvitation>>()

  const submit = async () => {
    const address = normalizeEmail(email)
    if (!isEmail(address)) return { email: 'Enter an e-mail address.' }
    if (before && !(await before())) return
    const { sent, isLater, ...letter } = await onInvite(address, role)
    // The next address may have been typed already.
    setEmail((typed) => (normalizeEmail(typed) === address ? '' : typed))
    const isReachable = sent && !isOnlyForThisMachine(letter.link)
    setUnsent(isReachable ? undefined : { email: address, isSent: sent, ...letter })
    if (!sent) return
    if (isLater)
      toast.success(`Invited ${address}`, {
        description: 'The letter goes out later, since many left in this hour.',
      })
    else toast.success(`Invitation sent to ${address}`)
  }

  return (
    <Form aria-label="Invite someone" onSubmit={submit} className="shrink-0 gap-3">
      <div className="flex flex-wrap items-start gap-2">
        <Field label="Invite by e-mail" name="email" className="min-w-48 flex-1">
          <Input
            type="email"
            placeholder="name@company.com"
            value={email}
            onValueChange={setEmail}
          />
        </Field>
        <Field label="Access">
          <Select
            size="sm"
            aria-label="Access level of the invited person"
            className="h-8 w-36 text-sm"
            options={[...roles]}
            value={role}
            onValueChange={setRole}
          />
        </Field>
        <Button type="submit" className="mt-6.5">
          Invite
        </Button>
      </div>
      <div className="text-muted-foreground text-xs">
        {roles.find(({ value }) => value === role)?.description}
      </div>
      {unsent && <UnsentInvitation {...unsent} />}
    </Form>
  )
}
