import { FileCheck2, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { validateStatementFile } from '#lib/banking/reconcile/signOff.ts'
import { sha256 } from '#lib/sha256.ts'
import { fileNamePart } from '#lib/text.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import type { StatementFile } from './reconciliationReports.ts'

interface SignOffDialogProps {
  /** "Operating, 1 Jan 2027 to 31 Jan 2027" */
  description: string
  facts: readonly (readonly [label: string, value: string])[]
  onSubmit: (signOff: {
    signature_name: string
    notes: string | null
    statement?: StatementFile
  }) => Promise<void>
  onClose: () => void
}

/** A name under a month, with the bank's statement that proves it. */
export function SignOffDialog({ description, facts, onSubmit, onClose }: SignOffDialogProps) {
  const company = useActiveCompany()
  const [signature, setSignature] = useState('')
  const [notes, setNotes] = useState('')
  const [file, setFile] = useState<File>()
  const [mistake, setMistake] = useState<string>()
  const [sent, setSent] = useState<number>()
  const stored = useRef<{ file: File; as: StatementFile }>(undefined)

  const choose = ([chosen]: File[]) => {
    const issues = validateStatementFile(chosen)
    setMistake(issues.map(({ message }) => message).join('. ') || undefined)
    if (issues.length === 0) setFile(chosen)
  }

  const upload = async (statement: File): Promise<StatementFile> => {
    // A second try needs no second copy.
    if (stored.current?.file === statement) return stored.current.as
    const bytes = new Uint8Array(await statement.arrayBuffer())
    const extension = /\.\w+$/.exec(statement.name)?.[0] ?? ''
    const name = `${fileNamePart(statement.name.replace(/\.\w+$/, '')) || 'statement'}${extension}`
    const { data, error } = await s3Bucket('fiscora', company!.workspace_id).upload(
      `bank-statements/${company!.id}/${crypto.randomUUID()}/${name}`,
      statement,
      { onProgress: setSent },
    )
    if (error) throw error
    const as = {
      statement_file_s3_key: data.key,
      statement_file_name: statement.name,
      statement_file_sha256: await sha256(bytes),
      statement_file_size_bytes: bytes.length,
    }
    stored.current = { file: statement, as }
    return as
  }

  return (
    <FormDialog
      title="Sign off"
      description={description}
      size="sm"
      submitLabel="Sign and seal"
      onSubmit={async () => {
        if (!signature.trim()) return { signature: 'Signature name is required' }
        try {
          const statement = file && (await upload(file))
          await onSubmit({ signature_name: signature, notes: notes.trim() || null, statement })
        } finally {
          setSent(undefined)
        }
      }}
      onClose={onClose}
    >
      <dl className="grid grid-cols-2 gap-x-6 gap-y-1 rounded-md bg-muted px-3 py-2.5">
        {facts.map(([label, value]) => (
          <div key={label} className="col-span-2 flex justify-between gap-4">
            <dt className="text-muted-foreground">{label}</dt>
            <dd className="tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <Field
        label="Signature name"
        name="signature"
        help="Your full name. It stands on the report."
      >
        <Input value={signature} onValueChange={setSignature} required />
      </Field>
      <Field label="The bank’s statement" optional error={mistake}>
        {file ? (
          <div className="flex items-center gap-2 rounded-md border px-3 py-2">
            <FileCheck2 aria-hidden className="size-4 shrink-0 text-success" />
            <span className="min-w-0 flex-1 truncate">{file.name}</span>
            <IconButton icon={X} label="Remove the file" onClick={() => setFile(undefined)} />
          </div>
        ) : (
          <FileDrop
            onFiles={choose}
            picks=".pdf,.png,.jpg,.jpeg,.webp,.heic"
            title="Drop the statement here, or choose it"
            hint="PDF or image, up to 25 MB"
            className="[&>button]:py-4"
          />
        )}
        {sent !== undefined && <Progress label="Uploading the statement" value={sent} />}
      </Field>
      <Field label="Notes" optional>
        <Textarea value={notes} onChange={(event) => setNotes(event.target.value)} rows={2} />
      </Field>
    </FormDialog>
  )
}
