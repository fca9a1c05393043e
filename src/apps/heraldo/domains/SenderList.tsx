/*
 * Lists who newsletters come from and lets an address be proven with a code. Choosing to verify
 * asks the database to mail a code and puts the sender into state, which opens the dialog. The
 * dialog sends the typed code back with the sender's id, and the write names the senders' table as
 * changed so that the list can show the new status.
 */
import { AtSign, BadgeCheck, Star } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { isEmail } from '#lib/email.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { type Sender, senders } from './domains.ts'

/**
 * Built by a function because the verify action has to reach the state of the component, which a
 * constant at module level could not.
 */
const registerWith = (verify: (sender: Sender) => void) =>
  defineRegister<Sender>({
    id: 'sender',
    noun: 'sender',
    icon: AtSign,
    hint: 'Who your newsletters come from. The usual one writes all campaigns.',
    records: {
      ...senders,
      add: (row: Sender) =>
        senders.add({ ...row, from_email: row.from_email.trim().toLowerCase() }),
      // Normalises the address as add does, but only if the change carries one. For a change of
      // the notes alone the inner spread adds nothing, so from_email isn't touched.
      update: (change: Partial<Sender> & { id: string }) =>
        senders.update({
          ...change,
          ...(change.from_email && { from_email: change.from_email.trim().toLowerCase() }),
        }),
    },
    fields: [
      {
        key: 'name',
        label: 'Name',
        required: true,
        help: 'For yourselves: “Newsletter”, “Events”',
      },
      { key: 'from_name', label: 'Readers see', required: true, width: 160 },
      {
        key: 'from_email',
        label: 'Address',
        kind: 'email',
        required: true,
        width: 220,
        // Trims before testing, since saving trims as well; a space pasted along is no reason to
        // refuse.
        check: (text) => (isEmail(text.trim()) ? undefined : 'Write it like news@example.com.'),
      },
      { key: 'reply_to_email', label: 'Answers go to', kind: 'email', list: 'more' },
      {
        key: 'is_default',
        label: 'The usual one',
        kind: 'flag',
        width: 120,
        cell: ({ is_default }) => (is_default ? 'Yes' : '—'),
      },
      { key: 'notes', label: 'Notes', kind: 'long', list: 'more' },
    ],
    statuses: {
      column: 'status',
      values: {
        pending: { label: 'Pending', tone: 'warning' },
        verified: { label: 'Verified', tone: 'success' },
        failed: { label: 'Failed', tone: 'destructive' },
      },
    },
    // Pending and failed senders can both be verified. The usual sender isn't offered the action
    // that would make it so again.
    actions: (sender) => [
      {
        id: `sender.verify.${sender.id}`,
        label: 'Verify the address',
        icon: BadgeCheck,
        available: sender.status !== 'verified',
        run: () => verify(sender),
      },
      {
        id: `sender.usual.${sender.id}`,
        label: 'Make it the usual one',
        icon: Star,
        available: !sender.is_default,
        // Calls senders directly instead of the wrapper above, as no address is involved.
        run: () => senders.update({ id: sender.id, is_default: true }),
      },
    ],
  })

/** Who newsletters come from, and whether the address is proven to be theirs. */
export default function SenderList() {
  const { workspaceId, canEdit } = useMarketing()
  const [verified, setVerified] = useState<Sender>()
  // The initialiser runs once per mount, so the register stays the same object across renders. Its
  // closure can't go stale, because it uses only the state setter and imported functions.
  const [register] = useState(() =>
    registerWith((sender) => {
      // Not awaited, so the dialog opens while the request is still under way. The empty changes
      // list means that asking for a code marks no table as changed.
      void write({
        run: () => callDatabase('heraldo_mail_sender_code', { p_id: sender.id }),
        changes: [],
        // Receives what the database call returned, here the address the code went to.
        success: (email) => `A code is on its way to ${email}`,
      })
      setVerified(sender)
    }),
  )
  return (
    <>
      <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
      {verified && <CodeDialog sender={verified} onClose={() => setVerified(undefined)} />}
    </>
  )
}

/**
 * Exists only while a sender is being verified, so the typed code is gone on closing and the next
 * sender starts with an empty field.
 */
function CodeDialog({ sender, onClose }: { sender: Sender; onClose: () => void }) {
  const [code, setCode] = useState('')
  const send = async () => {
    const isRight = await write({
      run: () => callDatabase('heraldo_verify_sender', { p_id: sender.id, p_code: code }),
      changes: ['heraldo_sender_identities'],
    })
    // A wrong code is an ordinary falsy answer. The key of the returned object matches the field's
    // name, which puts the message beside the input; returning nothing lets the form finish.
    if (!isRight) return { code: 'This is another code. Look at the newest mail.' }
  }
  return (
    <FormDialog
      title={`Verify ${sender.from_email}`}
      size="sm"
      submitLabel="Verify"
      canSubmit={code.trim().length === 6}
      onSubmit={send}
      onClose={onClose}
    >
      <Field
        label="Code"
        name="code"
        help="It stands in the mail that was just sent to this address."
      >
        <Input
          value={code}
          onValueChange={setCode}
          inputMode="numeric"
          autoComplete="one-time-code"
        />
      </Field>
    </FormDialog>
  )
}
