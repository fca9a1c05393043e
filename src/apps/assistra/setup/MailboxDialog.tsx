/*
 * Asks for the mailbox that customers write to, checks the entries and saves them. All fields are
 * kept as text in one state object, and one helper draws them. On submit the text is trimmed and
 * the port becomes a number; nothing is sent while a mistake remains.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { isEmail } from '#lib/email.ts'
import { type Mailbox, saveMailbox } from './setup.ts'

interface MailboxDialogProps {
  workspaceId: string
  mailbox: Mailbox | null
  onClose: () => void
}

/** Names the mailbox that customers write to. Its password goes in, and never comes back. */
export function MailboxDialog({ workspaceId, mailbox, onClose }: MailboxDialogProps) {
  // The stored password can't be filled in, because the Mailbox type leaves it out. The port is
  // text here since an input edits it.
  const [values, setValues] = useState({
    address: mailbox?.address ?? '',
    host: mailbox?.host ?? '',
    port: String(mailbox?.port ?? 993),
    username: mailbox?.username ?? '',
    password: '',
  })
  // The key ties a field to its value and to its mistake. Extra props are spread last so that they
  // win: the password field replaces autoComplete "off" with "new-password".
  const line = (
    key: keyof typeof values,
    label: string,
    help?: string,
    more: Parameters<typeof Input>[0] = {},
  ) => (
    <Field label={label} name={key} help={help}>
      <Input
        autoComplete="off"
        value={values[key]}
        onValueChange={(text) => setValues({ ...values, [key]: text })}
        {...more}
      />
    </Field>
  )
  return (
    <FormDialog
      title="Support address"
      description="The mailbox is only read: your own mail program goes on working."
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // Text such as "abc" gives NaN, and a blank field gives 0; the check below refuses both.
        // It takes whole numbers from 1 to 65535.
        const port = Number(values.port)
        const address = values.address.trim()
        const mistakes = {
          address: isEmail(address) ? undefined : 'Write it like support@example.com.',
          host: values.host.trim() ? undefined : 'Your mail provider calls it the IMAP server.',
          port: Number.isInteger(port) && port > 0 && port < 65_536 ? undefined : 'Usually 993.',
        }
        if (mistakes.address || mistakes.host || mistakes.port) return mistakes
        // Without a user name the address is used. An empty password adds no key to the object, so
        // the request can tell "unchanged" from a new one.
        await saveMailbox(workspaceId, {
          address,
          host: values.host.trim(),
          port,
          username: values.username.trim() || address,
          ...(values.password && { password: values.password }),
        })
      }}
    >
      {line('address', 'E-mail address', 'Customers write to it, and their answers go there.')}
      {line('username', 'User name', 'The address itself, unless your provider says otherwise.')}
      {line('host', 'IMAP server', undefined, { placeholder: 'imap.example.com' })}
      {line('port', 'Port', undefined, { inputMode: 'numeric' })}
      {line(
        'password',
        'Password',
        mailbox ? 'Set. Leave it empty to keep it.' : 'Some providers want an app password.',
        { type: 'password', autoComplete: 'new-password' },
      )}
    </FormDialog>
  )
}
