import { Download, History, Save, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { storeAgreementFile } from '../../records/agreementFile.ts'
import { type DocumentRow, documentRecords } from '../../records/documents.ts'
import { useAgreementVersions } from '../../records/versions.ts'
import { type CheckedPdf, PdfDrop } from '../../sending/PdfDrop.tsx'
import { saveStoredFile } from './saveStoredFile.ts'

type VersionsPanelProps = {
  agreement: Pick<
    DocumentRow,
    'id' | 'workspace_id' | 'status' | 'file_url' | 'file_name' | 'file_size'
  >
}

/** The states of the agreement's file that were kept. A draft takes a newer file in place of its own. */
export function VersionsPanel({
  agreement: { id: document_id, workspace_id, status, file_url, file_name, file_size },
}: VersionsPanelProps) {
  const { versions, query, createVersion, deleteVersion } = useAgreementVersions(document_id)
  const nameOf = usePeople(versions.map(({ created_by }) => created_by))
  const [note, setNote] = useState('')
  const save = async () => {
    await createVersion({ document_id, file_url, file_name, file_size, note: note.trim() || null })
    setNote('')
  }
  const replace = async ({ file, pageCount }: CheckedPdf) => {
    const stored = await storeAgreementFile(workspace_id, file)
    // The one before is kept, unless it was already.
    if (file_url && !versions.some((version) => version.file_url === file_url)) {
      await createVersion({ document_id, file_url, file_name, file_size })
    }
    await createVersion({ document_id, ...stored, note: note.trim() || null })
    await documentRecords.update({ id: document_id, ...stored, page_count: pageCount })
    setNote('')
  }
  return (
    <section aria-label="Versions" className="flex flex-col gap-4">
      <div className="flex gap-2">
        <Input
          aria-label="What is new in this version"
          placeholder="What is new in it (optional)"
          value={note}
          onValueChange={(next: string) => setNote(next)}
        />
        <Button variant="outline" disabled={!file_url} onClick={save}>
          <Save aria-hidden /> Save version
        </Button>
      </div>
      {status === 'draft' && (
        <PdfDrop
          files={[]}
          title="Drop a newer file here, or choose it"
          onChange={([checked]) => {
            if (checked) {
              void replace(checked).catch((error) =>
                toast.error('The file was not replaced', { description: messageOf(error) }),
              )
            }
          }}
        />
      )}
      <QueryView
        query={query}
        failure="The versions could not be loaded."
        empty={
          <EmptyHint
            icon={History}
            title="No versions yet"
            hint="Save the file as it is now before it changes."
          />
        }
      >
        {() => (
          <ul className="divide-y rounded-lg border bg-card">
            {versions.map((version) => {
              const { absolute, relative } = formatEventTime(version.created_at, new Date())
              const number = version.version_number
              return (
                <li key={version.id} className="flex min-h-12 items-center gap-3 py-2 pr-2 pl-4">
                  <span className="w-7 font-medium tabular-nums">v{number}</span>
                  <div className="min-w-0 flex-1">
                    <p className="truncate">{version.note || version.file_name}</p>
                    <p className="truncate text-muted-foreground text-xs" title={absolute}>
                      {nameOf(version.created_by).name} · {relative}
                    </p>
                  </div>
                  <IconButton
                    icon={Download}
                    size="icon-sm"
                    label={`Download version ${number}`}
                    disabled={!version.file_url}
                    onClick={() =>
                      saveStoredFile(
                        version.file_url,
                        `v${number} ${version.file_name ?? 'document.pdf'}`,
                      )
                    }
                  />
                  <IconButton
                    icon={Trash2}
                    size="icon-sm"
                    label={`Delete version ${number}`}
                    onClick={() => deleteVersion(version.id)}
                  />
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
    </section>
  )
}
