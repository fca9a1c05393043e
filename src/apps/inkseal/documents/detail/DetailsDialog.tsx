import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { capitalize } from '#lib/text.ts'
import { type DocumentRow, documentRecords, personalPaper } from '../../records/documents.ts'

interface DetailsDialogProps {
  agreement: DocumentRow
  onClose: () => void
}

const priorities = ['low', 'medium', 'high']

/** What an agreement is called and how it is sorted; its file and its signers stand elsewhere. */
export function DetailsDialog({ agreement, onClose }: DetailsDialogProps) {
  const [title, setTitle] = useState(agreement.title)
  const [description, setDescription] = useState(agreement.description ?? '')
  const [priority, setPriority] = useState(agreement.priority)
  const [type, setType] = useState(agreement.document_type)
  const [isPersonal, setPersonal] = useState(agreement.is_personal)
  const save = async () => {
    if (!title.trim()) return { title: 'Give it a title.' }
    await documentRecords.save(agreement, {
      workspace_id: agreement.workspace_id,
      title: title.trim(),
      description: description.trim() || null,
      priority,
      document_type: type.trim() || 'contract',
      is_personal: isPersonal,
    })
  }
  return (
    <FormDialog title="Edit details" submitLabel="Save" onSubmit={save} onClose={onClose}>
      <Field label="Title" name="title" className="col-span-2">
        <Input value={title} onValueChange={(next: string) => setTitle(next)} />
      </Field>
      <Field label="Description" optional className="col-span-2">
        <Textarea value={description} onChange={(event) => setDescription(event.target.value)} />
      </Field>
      <Field label="Priority">
        <Select
          value={priority}
          onValueChange={setPriority}
          options={[...new Set([...priorities, agreement.priority])].map((value) => ({
            value,
            label: capitalize(value),
          }))}
        />
      </Field>
      <Field label="Type" help="As in “type:contract” in the search.">
        <Input value={type} onValueChange={(next: string) => setType(next)} />
      </Field>
      <div className="col-span-2">
        <Checkbox {...personalPaper} checked={isPersonal} onCheckedChange={setPersonal} />
      </div>
    </FormDialog>
  )
}
