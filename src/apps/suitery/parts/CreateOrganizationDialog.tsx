/*
 * A dialog that collects a name, a description and an icon and creates an organisation from them
 * in the current workspace. The fields live in local state, so a newly mounted dialog starts
 * blank. Creation is awaited inside onSubmit, which gives the form dialog a promise to follow.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { createOrganization } from '../records/organization.ts'

export function CreateOrganizationDialog({ onClose }: { onClose: () => void }) {
  const { currentWorkspace } = useWorkspace()
  // A name of nothing but spaces cannot be submitted, and spaces around a name are cut on saving:
  // “ Acme ” becomes “Acme”. The description and the icon are passed on as typed, empty if left
  // out.
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  const [icon, setIcon] = useState('')
  return (
    <FormDialog
      isAdaptive
      size="sm"
      title="Set up an organization"
      submitLabel="Create"
      description="You become its first admin, and invite the others."
      canSubmit={name.trim() !== ''}
      onSubmit={async () => {
        if (currentWorkspace)
          await createOrganization(currentWorkspace.id, { name: name.trim(), description, icon })
      }}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input name="name" value={name} onValueChange={setName} />
      </Field>
      <Field label="Description" name="description" optional>
        <Textarea
          name="description"
          value={description}
          onChange={(event) => setDescription(event.target.value)}
        />
      </Field>
      <Field label="Icon" name="icon" optional help="An emoji, for instance.">
        <Input name="icon" maxLength={4} className="w-20" value={icon} onValueChange={setIcon} />
      </Field>
    </FormDialog>
  )
}
