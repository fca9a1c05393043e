/*
 * Asks for the name and description of a new approval chain and hands them to its caller. It
 * stores nothing itself: the caller's onSubmit creates the chain and decides what is shown next.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'

interface CreateApprovalChainDialogProps {
  /**
   * Both values are passed as typed, without trimming, and the description may be empty.
   */
  onSubmit: (values: { name: string; description: string }) => Promise<void>
  onClose: () => void
}

/** Begins a chain; its steps are laid out next. */
export function CreateApprovalChainDialog({ onSubmit, onClose }: CreateApprovalChainDialogProps) {
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  // A name of nothing but blanks keeps the button disabled. The returned promise goes on to
  // FormDialog, so it must not be dropped here.
  return (
    <FormDialog
      title="Create Approval Chain"
      submitLabel="Create Chain"
      size="sm"
      canSubmit={name.trim() !== ''}
      onSubmit={() => onSubmit({ name, description })}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input
          value={name}
          maxLength={300}
          placeholder="e.g. High Value Contract Approval"
          onValueChange={setName}
        />
      </Field>
      <Field label="Description" name="description">
        <Textarea
          rows={2}
          maxLength={2000}
          value={description}
          placeholder="When this chain should be used..."
          onChange={({ target }) => setDescription(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
