/*
 * Creates or edits a team in one dialog, depending on whether a team is passed as opened. The
 * three fields live in local state that starts from that team, or blank, and reach
 * teamRecords.save only on submit. The same opened value goes to save along with the trimmed row,
 * which is how save can tell an edit from a new team.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { type OrgTeam, teamRecords } from '../records/organization.ts'

interface TeamFormDialogProps {
  organizationId: string
  /** The team that is edited. */
  opened?: OrgTeam
  onClose: () => void
}

export function TeamFormDialog({ organizationId, opened, onClose }: TeamFormDialogProps) {
  // The initial values are read only on mount. A caller that switches to another team without
  // unmounting the dialog would keep the old text in the fields, so it should close it in between
  // or give it a key.
  const [name, setName] = useState(opened?.name ?? '')
  const [description, setDescription] = useState(opened?.description ?? '')
  const [icon, setIcon] = useState(opened?.icon ?? '')
  // Submitting stays blocked while the trimmed name is empty, so a name of spaces never reaches
  // save. Blank descriptions and icons are stored as null, which the initial state above reads
  // back as empty strings.
  return (
    <FormDialog
      isAdaptive
      size="sm"
      title={opened ? 'Edit team' : 'New team'}
      submitLabel={opened ? 'Save Changes' : 'Create Team'}
      canSubmit={name.trim() !== ''}
      onSubmit={() =>
        teamRecords.save(opened, {
          organization_id: organizationId,
          name: name.trim(),
          description: description.trim() || null,
          icon: icon.trim() || null,
        })
      }
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input
          name="name"
          placeholder="e.g., Engineering, Marketing"
          value={name}
          onValueChange={setName}
        />
      </Field>
      <Field label="Description" name="description" optional>
        <Textarea
          name="description"
          placeholder="What does this team do?"
          value={description}
          onChange={(event) => setDescription(event.target.value)}
        />
      </Field>
      <Field label="Icon" name="icon" optional>
        <Input
          name="icon"
          maxLength={4}
          placeholder="e.g., 🚀, 💻, 📊"
          value={icon}
          onValueChange={setIcon}
        />
      </Field>
    </FormDialog>
  )
}
