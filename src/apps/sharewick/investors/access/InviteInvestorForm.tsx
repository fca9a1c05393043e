import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { isEmail, normalizeEmail } from '#lib/email.ts'

export function InviteInvestorForm({
  onInvite,
}: {
  onInvite: (email: string) => Promise<unknown>
}) {
  const [typed, setTyped] = useState('')

  const submit = async () => {
    const email = normalizeEmail(typed)
    if (!isEmail(email)) return { email: 'Enter an e-mail address.' }
    await onInvite(email)
    setTyped('')
  }

  return (
    <Form aria-label="Invite an investor" onSubmit={submit}>
      <div className="flex flex-wrap items-start gap-2">
        <Field
          label="Invite by e-mail"
          name="email"
          help="Investors see who owns the company: holders, share classes, rounds and transactions. They change nothing."
          className="flex-1 basis-60"
        >
          <Input type="email" placeholder="name@fund.com" value={typed} onValueChange={setTyped} />
        </Field>
        <Button type="submit" className="mt-6.5">
          Invite
        </Button>
      </div>
    </Form>
  )
}
