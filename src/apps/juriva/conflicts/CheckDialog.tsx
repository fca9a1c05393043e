/*
 * Asks for one person's name, side, company and email, and hands them as a list of one to
 * ConflictWarnings. There is no submit button: each input changes the draft, and the new draft
 * goes down with the next render. The notice that nobody was found is passed as a child, so
 * ConflictWarnings has the say over when it appears.
 */
import { useState } from 'react'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ConflictWarnings } from '../matters/ConflictWarnings.tsx'
import type { PartyDraft } from '../records/matters.ts'

/** Looks for somebody before there is a matter, as during a first call. Nothing of it is stored. */
export function CheckDialog({
  workspaceId,
  onClose,
}: {
  workspaceId: string
  onClose: () => void
}) {
  // Each field starts with a text and not undefined, so the inputs are controlled from the first
  // render. The draft lives in this state alone and is gone once the dialog is unmounted.
  const [party, setParty] = useState<PartyDraft>({
    name: '',
    role: 'client',
    company: '',
    email: '',
  })
  // Merges into the newest draft and not the one of this render, so two changes before the next
  // render don't undo each other.
  const change = (values: Partial<PartyDraft>) => setParty((held) => ({ ...held, ...values }))
  return (
    <Dialog
      open
      isLive
      onOpenChange={onClose}
      title="Check for conflicts"
      description="Among the parties of all matters, closed ones and other spellings included."
    >
      <DialogBody className="grid grid-cols-2 items-start gap-4 max-sm:*:col-span-2">
        <Field label="Name">
          <Input autoFocus value={party.name} onValueChange={(name) => change({ name })} />
        </Field>
        <Field label="Would be">
          <Select
            value={party.role}
            onValueChange={(role) => change({ role })}
            options={[
              { value: 'client', label: 'Our client' },
              { value: 'opposing', label: 'On the other side' },
            ]}
          />
        </Field>
        <Field label="Company" optional>
          <Input value={party.company ?? ''} onValueChange={(company) => change({ company })} />
        </Field>
        <Field label="Email" optional>
          <Input value={party.email ?? ''} onValueChange={(email) => change({ email })} />
        </Field>
        <div className="col-span-2 min-h-16">
          <ConflictWarnings workspaceId={workspaceId} people={[party]}>
            <Notice tone="success" title="Nobody found">
              No party of this or a similar name stands in the way.
            </Notice>
          </ConflictWarnings>
        </div>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
