/*
 * Sends a test of one newsletter through the mail function, with optional further mailboxes typed
 * as free text. The text is split and checked first; a mistake is returned under the name of the
 * field, and nothing is sent.
 */
import { useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { isEmail } from '#lib/email.ts'

/** As many as one mailbox at each large provider. */
const most = 10

/** Mails a newsletter as its readers will get it, to oneself and to mailboxes of one's own. */
export function SendTestDialog({ id, onClose }: { id: string; onClose: () => void }) {
  const { user } = useAuth()
  const [text, setText] = useState('')
  const send = async () => {
    // Spaces, line breaks, commas and semicolons all separate, and the filter drops the empty
    // pieces left by a separator at either end. An empty field gives an empty list, which is fine.
    const also_to = text.split(/[\s,;]+/).filter(Boolean)
    const mistake = also_to.find((address) => !isEmail(address))
    if (mistake) return { also: `“${mistake}” is no email address.` }
    // Ten entries pass and eleven don't; an address typed twice counts twice.
    if (also_to.length > most) return { also: `Name ${most} mailboxes at most.` }
    await write({
      run: () => callFunction('heraldo-mail', { test_campaign_id: id, also_to }),
      changes: [],
      // A call can succeed without a mail going out, so the message depends on isSent.
      success: ({ isSent, to }) =>
        isSent ? `On its way to ${to}` : 'It goes out once a mail server is set up.',
    })
  }
  return (
    <FormDialog
      title="Send a test"
      description={`It goes to ${user?.email} as your readers will get it.`}
      submitLabel="Send the test"
      size="sm"
      onSubmit={send}
      onClose={onClose}
    >
      <Field
        label="Also to"
        name="also"
        optional
        help="A mailbox of yours at each provider shows where it lands."
      >
        <Textarea value={text} onChange={({ target }) => setText(target.value)} />
      </Field>
    </FormDialog>
  )
}
