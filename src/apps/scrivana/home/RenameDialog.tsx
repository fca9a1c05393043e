import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { type ScrivanaDocument, titleOf, untitled, updateDocuments } from '../records/documents.ts'

interface RenameDialogProps {
  document: ScrivanaDocument
  onClose: () => void
}

export function RenameDialog({ document, onClose }: RenameDialogProps) {
  const [title, setTitle] = useState(titleOf(document))
  return (
    <FormDialog
      title="Rename document"
      submitLabel="Rename"
      size="sm"
      onSubmit={() => updateDocuments([document], { title: title.trim() || untitled })}
      onClose={onClose}
    >
      <Field label="Title">
        <Input value={title} onValueChange={setTitle} />
      </Field>
    </FormDialog>
  )
}
