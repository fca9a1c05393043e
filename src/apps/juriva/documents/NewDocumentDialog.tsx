/*
 * Creates a draft document from a title, a type and a matter, and fills it with the text of a Word
 * file if one was chosen. The file is read first, then the record is added, then the text is
 * written under the new id. Closing leads to the new document once there is one.
 */
import { useRef, useState } from 'react'
import { loadRecordTexts } from '#apps/scrivana/public.ts'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { documents } from '../records/documents.ts'
import { isSample } from '../records/sampled.ts'
import { DocumentFields } from './DocumentFields.tsx'

interface NewDocumentDialogProps {
  scopeId: string
  matterId?: string
  onCreated: (id: string) => void
  onClose: () => void
}

/** A new text, or one that comes as a Word file. */
export function NewDocumentDialog({
  scopeId,
  matterId = '',
  onCreated,
  onClose,
}: NewDocumentDialogProps) {
  const [form, setForm] = useState({ title: '', document_type: 'brief', matter_id: matterId })
  const [file, setFile] = useState<File>()
  // Tells the two ways of closing apart: with an id here the close handler calls onCreated,
  // otherwise onClose. A ref will do, as nothing drawn depends on it.
  const created = useRef<string>(undefined)
  const change = (values: Partial<typeof form>) => setForm((held) => ({ ...held, ...values }))
  const save = async () => {
    if (!form.title.trim()) return { title: 'Enter a title.' }
    const texts = file && (await loadRecordTexts())
    // Reading comes before adding, so a file that can't be read leaves no empty record behind.
    // Without a file both texts and read stay undefined.
    const read = await texts?.readWordFile(file!)
    const { id } = await documents.add({
      ...form,
      title: form.title.trim(),
      workspace_id: scopeId,
      matter_id: form.matter_id || null,
      status: 'draft',
    })
    if (read) await texts!.openText('juriva_documents', id, read.content)
    created.current = id
  }
  return (
    <FormDialog
      title="New document"
      submitLabel="Create"
      onSubmit={save}
      onClose={() => (created.current ? onCreated(created.current) : onClose())}
    >
      <DocumentFields form={form} onChange={change} />
      {!isSample(scopeId) && (
        <div className="col-span-2">
          <FileDrop
            title={file ? file.name : 'Begin with a Word file'}
            hint={file ? 'Its text becomes the document.' : 'Drop a .docx file here, or choose one'}
            picks=".docx,application/vnd.openxmlformats-officedocument.wordprocessingml.document"
            onFiles={([chosen]) => {
              if (!chosen) return
              setFile(chosen)
              // A title that was already typed is kept; otherwise 'Appeal.DOCX' suggests 'Appeal'.
              if (!form.title) change({ title: chosen.name.replace(/\.docx$/i, '') })
            }}
          />
        </div>
      )}
    </FormDialog>
  )
}
