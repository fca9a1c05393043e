/*
 * Starts a conversation with its first message. The channel decides the shape of the form: an
 * internal one needs no recipient, any other asks for an address, and the client channel also
 * needs a matter. Addresses are suggested from the parties of the chosen matter. On submit the
 * checks run from top to bottom, then the thread is opened and its id handed to the caller.
 */
import { useState } from 'react'
import { PeopleInput } from '#core/talk/PeopleInput.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SuggestInput } from '#core/ui/SuggestInput.tsx'
import { isEmail } from '#lib/email.ts'
import { MatterInput } from '../parts/MatterInput.tsx'
import { parties } from '../records/matters.ts'
import { openThread } from '../records/threads.ts'
import { channelOf, channels } from './channels.ts'

interface NewThreadDialogProps {
  workspaceId: string
  /** Whose conversation it is, where that is clear. */
  matterId?: string
  /**
   * Gets the new thread's id as soon as it is sent, before save has returned to the form.
   */
  onOpened: (id: string) => void
  onClose: () => void
}

export function NewThreadDialog({
  workspaceId,
  matterId,
  onOpened,
  onClose,
}: NewThreadDialogProps) {
  // The empty participants list needs its type spelled out, or TypeScript could not tell that it
  // holds strings.
  const [form, setForm] = useState({
    channel: 'internal',
    matter_id: matterId ?? '',
    recipient_email: '',
    recipient_name: '',
    participants: [] as string[],
    subject: '',
    body: '',
  })
  // Merges into the latest held state, so a change to one field leaves the others as they are.
  const change = (values: Partial<typeof form>) => setForm((held) => ({ ...held, ...values }))
  const isInternal = form.channel === 'internal'
  // Keeps parties that have an email and stand on the channel's side. On the client channel only
  // clients are left, since both comparisons must be true, and on any other channel only those who
  // are not clients, since both must be false.
  const known = parties
    .useList(form.matter_id || undefined)
    .rows.filter(({ email, role }) => email && (form.channel === 'client') === (role === 'client'))

  // Gives the first mistake alone, keyed by the name of its field, and nothing on success.
  const save = async () => {
    // Takes out what needs treatment of its own, so the rest, thread, holds just channel,
    // participants and subject.
    const { body, matter_id, recipient_email, recipient_name, ...thread } = form
    if (!isInternal && !isEmail(recipient_email.trim())) {
      return { recipient_email: 'Write their address like name@example.com.' }
    }
    // Checked only for this channel, in step with the field, which is marked optional for the
    // others.
    if (form.channel === 'client' && !matter_id) {
      return { matter_id: 'Choose the matter: the client reads this on its page.' }
    }
    if (!thread.subject.trim()) return { subject: 'Enter a subject.' }
    if (!body.trim()) return { body: 'Write something first.' }
    // The recipient goes along only outside the internal channel. An address typed before
    // switching back to internal stays in the form's state but is not sent. An empty matter
    // becomes null.
    const id = await openThread(
      {
        ...thread,
        workspace_id: workspaceId,
        matter_id: matter_id || null,
        ...(!isInternal && { recipient_email, recipient_name }),
      },
      body.trim(),
    )
    // Reached only if openThread succeeded, so a failed send leads nowhere.
    onOpened(id)
  }
  return (
    <FormDialog title="New conversation" submitLabel="Send" onSubmit={save} onClose={onClose}>
      <Field label="Channel" help={channelOf(form.channel).hint}>
        <Select
          value={form.channel}
          onValueChange={(channel) => change({ channel })}
          options={Object.entries(channels).map(([value, { label }]) => ({ value, label }))}
        />
      </Field>
      <Field label="Matter" name="matter_id" optional={form.channel !== 'client'}>
        <MatterInput value={form.matter_id} onValueChange={(matter_id) => change({ matter_id })} />
      </Field>
      {!isInternal && (
        <>
          <Field label="Address" name="recipient_email">
            <SuggestInput
              value={form.recipient_email}
              placeholder="name@example.com"
              onValueChange={(recipient_email) => change({ recipient_email })}
              onPick={(id) => {
                // The suggestion gives back a party's id, from which both address and name are
                // filled in, replacing what was typed. An id no longer in the list changes
                // nothing.
                const party = known.find((each) => each.id === id)
                if (party) {
                  change({ recipient_email: party.email ?? '', recipient_name: party.name })
                }
              }}
              isOftenNew
              suggestions={known.map(({ id, name, email }) => ({
                id,
                text: email ?? '',
                detail: name,
                keywords: name,
              }))}
            />
          </Field>
          <Field label="Name" optional>
            <Input
              value={form.recipient_name}
              onValueChange={(recipient_name) => change({ recipient_name })}
            />
          </Field>
        </>
      )}
      <div className="col-span-2">
        <Field label="Colleagues who hear of it" optional>
          <PeopleInput
            value={form.participants}
            onChange={(participants) => change({ participants })}
          />
        </Field>
      </div>
      <Field label="Subject" name="subject" className="col-span-2">
        <Input value={form.subject} onValueChange={(subject) => change({ subject })} />
      </Field>
      <Field label="Message" name="body" className="col-span-2">
        <Textarea value={form.body} onChange={({ target }) => change({ body: target.value })} />
      </Field>
    </FormDialog>
  )
}
