/*
 * A form that either uploads a new document to the data room or changes the name, category and
 * access of a stored one. The `document` prop decides which: with it the fields start from its
 * values and no file can be chosen, without it a file is required. On submit the input is checked
 * first; then the same set of values goes either to an update or, together with the file, to an
 * upload into the active round.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import {
  type DocumentAccess,
  documentCategories,
  fileProblem,
  mostFileMB,
} from '#lib/fundraising/room.ts'
import { InvestorChoice } from '../parts/InvestorChoice.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { accessLooks } from './accessLooks.ts'
import { addDocument, documentRecords, type RoomDocumentRow } from './room.ts'

interface DocumentDialogProps {
  /** The one to change; a new one without it. */
  document?: RoomDocumentRow
  onClose: () => void
}

const categories = Object.entries(documentCategories).map(([value, label]) => ({ value, label }))

/** Stores a file of the data room, with who may open it and how. */
export function DocumentDialog({ document, onClose }: DocumentDialogProps) {
  const { workspaceId = '', activeRound, openInvestors } = useFundraiseState()
  // Stays undefined while a stored document is edited, since the file field is shown only for a
  // new one.
  const [file, setFile] = useState<File>()
  // These starting values are read once, when the dialog mounts. Another document passed to a
  // dialog already open would not refill the fields.
  const [name, setName] = useState(document?.name ?? '')
  const [category, setCategory] = useState(document?.category ?? 'financials')
  const [access, setAccess] = useState<DocumentAccess>(document?.access ?? 'full')
  const [isRestricted, setRestricted] = useState(document?.accessLevel === 'specific')
  const [allowed, setAllowed] = useState<readonly string[]>(document?.allowedInvestorIds ?? [])

  // Returns an object keyed by field name when something is wrong, and nothing once saved. The
  // keys `file` and `name` match the names given to the fields below, so those must change
  // together.
  const save = async () => {
    if (!document && !file) return { file: 'Choose the file.' }
    if (!name.trim()) return { name: 'Enter a name.' }
    // When editing, the stored file's name and size are tested against the access now chosen, so a
    // new way of opening is checked even though the file stays the same.
    const problem = fileProblem(
      file?.name ?? document?.fileName ?? '',
      file?.size ?? document?.fileSize ?? 0,
      access,
    )
    if (problem) return problem
    // With the restriction off an empty list is stored. `allowed` itself is kept while the dialog
    // is open, so switching off and on again brings the choice back.
    const values = {
      name: name.trim(),
      category,
      access,
      access_level: isRestricted ? ('specific' as const) : ('all' as const),
      allowed_investor_ids: isRestricted ? [...allowed] : [],
    }
    // An update carries only these values and never a file; a new version of the file is uploaded
    // from the documents table.
    if (document) await documentRecords.update({ id: document.id, ...values })
    else if (file) await addDocument({ workspaceId, roundId: activeRound.id, file }, values)
  }

  return (
    <FormDialog
      title={document ? 'Name and access' : 'Upload Document'}
      submitLabel={document ? 'Save' : 'Upload'}
      canSubmit={Boolean(name.trim())}
      onSubmit={save}
      onClose={onClose}
    >
      {!document && (
        <Field label="File" name="file" className="col-span-2">
          <FileDrop
            title={file ? file.name : 'Drag & drop or click to browse'}
            hint={`PDF, DOCX, XLSX, PPTX up to ${mostFileMB}MB`}
            onFiles={([chosen]) => {
              // The name is filled in only while it is empty, so a typed one survives a change of
              // file. Only the last extension is cut: "Model.v2.xlsx" gives "Model.v2".
              setFile(chosen)
              if (chosen && !name) setName(chosen.name.replace(/\.[^.]+$/, ''))
            }}
          />
        </Field>
      )}
      <Field label="Document Name" name="name">
        <Input
          value={name}
          placeholder="e.g. Financial Model FY26-28"
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
      <Field label="Category">
        <Select value={category} onValueChange={setCategory} options={categories} />
      </Field>
      <Field label="How it opens" name="access" help={accessLooks[access].hint}>
        <Select
          value={access}
          onValueChange={setAccess}
          options={Object.entries(accessLooks).map(([value, { label }]) => ({
            value: value as DocumentAccess,
            label,
          }))}
        />
      </Field>
      <Field
        label="Restrict Access"
        help="Only share with specific investors"
        layout="row"
        className="self-center"
      >
        <Switch checked={isRestricted} onCheckedChange={setRestricted} />
      </Field>
      {isRestricted && (
        <InvestorChoice
          label="Who may open it"
          investors={openInvestors}
          value={allowed}
          onChange={setAllowed}
        />
      )}
    </FormDialog>
  )
}
