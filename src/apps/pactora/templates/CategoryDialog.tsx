/*
 * Asks for the name, symbol and description of a new template category and adds it to the given
 * workspace. The entries live in local state until submitting, and the dialog frame receives both
 * the submit and the close handler.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { templateCategories } from '../records/templates.ts'

interface CategoryDialogProps {
  workspaceId: string
  onClose: () => void
}

export function CategoryDialog({ workspaceId, onClose }: CategoryDialogProps) {
  const [form, setForm] = useState({ name: '', icon: '', description: '' })
  // A name made of spaces does not count as filled in, so the form cannot be submitted with it.
  return (
    <FormDialog
      size="sm"
      title="New category"
      submitLabel="Create"
      canSubmit={form.name.trim() !== ''}
      onSubmit={async () => {
        // Optional fields left blank are stored as null, not as empty text. The promise is awaited
        // so that the form learns when adding has ended or failed.
        await templateCategories.add({
          workspace_id: workspaceId,
          name: form.name.trim(),
          icon: form.icon.trim() || null,
          description: form.description.trim() || null,
        })
      }}
      onClose={onClose}
    >
      <Field label="Name">
        <Input value={form.name} onValueChange={(name) => setForm({ ...form, name })} />
      </Field>
      <Field label="Symbol" optional help="An emoji that stands before the name.">
        <Input
          className="w-20"
          maxLength={8}
          value={form.icon}
          onValueChange={(icon) => setForm({ ...form, icon })}
        />
      </Field>
      <Field label="Description" optional>
        <Input
          value={form.description}
          onValueChange={(description) => setForm({ ...form, description })}
        />
      </Field>
    </FormDialog>
  )
}
