/*
 * Edits a document's title, type and matter in a local copy of the fields, which reaches the
 * record only when the form is submitted.
 */
import { useState } from 'react'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { documents, type LegalDocument } from '../records/documents.ts'
import { DocumentFields, type DocumentForm } from './DocumentFields.tsx'

interface EditDocumentDialogProps {
  document: LegalDocument
  onClose: () => void
}

/** Renames a paper, or puts it where it belongs. */
export function EditDocumentDialog({ document, onClose }: EditDocumentDialogProps) {
  const { id, title, document_type, matter_id } = document
  // A null matter becomes an empty string for the form, and save turns it back into null.
  const [form, setForm] = useState<DocumentForm>({
    title,
    document_type,
    matter_id: matter_id ?? '',
  })
  const save = async () => {
    const typed = form.title.trim()
    if (!typed) return { title: 'Enter a title.' }
    // The trimmed title must come after the spread, or the one typed with its outer spaces would
    // win.
    await documents.update({ id, ...form, title: typed, matter_id: form.matter_id || null })
  }
  return (
    <FormDialog title="Edit document" submitLabel="Save" onSubmit={save} onClose={onClose}>
      <DocumentFields
        form={form}
        onChange={(values) => setForm((held) => ({ ...held, ...values }))}
      />
    </FormDialog>
  )
}
