/*
 * Lists the files attached to a contract, and lets those who may change it add and delete some.
 * The list comes from the attachments query, while adding, opening and deleting go through the
 * attachments records. One check, mayChange, decides on the drop area, the delete buttons and what
 * an empty list looks like.
 */
import { Download, Paperclip, Trash2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { usePactora } from '../parts/usePactora.ts'
import { attachFile, attachments, openAttachment } from '../records/attachments.ts'
import type { Contract } from '../records/contracts.ts'

/**
 * Only these two kinds get a badge. For another kind the lookup gives undefined and the row shows
 * just its name.
 */
const kinds: Record<string, string> = { contract: 'The contract', signed: 'Signed' }

/** The files of one contract: the contract itself where it came as one, scans, and whatever else belongs to it. */
export function ContractFiles({ contract }: { contract: Contract }) {
  const { mayChange } = usePactora()
  const { date } = useNotation()
  const { query } = attachments.useList(contract.id)
  // With this right an empty list shows a bare span, since the drop area below already invites
  // adding files. Without it there is no drop area, so a hint says that nothing is there.
  const canEdit = mayChange(contract)
  // Files are attached one after another, in the order they were given. If one of them rejects,
  // the loop ends there: of three files with a failing second, the first stays attached and the
  // third isn't tried.
  const add = async (files: File[]) => {
    for (const file of files) {
      await attachFile({ workspaceId: contract.workspace_id, contractId: contract.id, file })
    }
  }
  // A file whose size is null shows only its date, as the false left in its place is filtered out.
  // A size of 0 is still formatted, because the test is for null. Signed files get a download
  // button but no delete button, whoever is looking.
  return (
    <>
      <QueryView
        query={query}
        failure="The files could not be loaded."
        empty={
          canEdit ? (
            <span />
          ) : (
            <EmptyHint icon={Paperclip} title="No files yet" hint="Nobody has added one." />
          )
        }
      >
        {(files) => (
          <ul className="divide-y rounded-lg border bg-card">
            {files.map((file) => (
              <li key={file.id} className="flex items-center gap-2 py-2 pr-2 pl-3">
                <div className="min-w-0 flex-1">
                  <p className="flex items-center gap-2">
                    <span className="truncate" title={file.file_name}>
                      {file.file_name}
                    </span>
                    {kinds[file.kind] && <Badge tone="primary">{kinds[file.kind]}</Badge>}
                  </p>
                  <p className="text-muted-foreground text-xs">
                    {[
                      file.file_size !== null && formatFileSize(file.file_size),
                      date(file.created_at),
                    ]
                      .filter(Boolean)
                      .join(' · ')}
                  </p>
                </div>
                <IconButton
                  icon={Download}
                  size="icon-sm"
                  label={`Download ${file.file_name}`}
                  onClick={() => openAttachment(contract.workspace_id, file)}
                />
                {canEdit && file.kind !== 'signed' && (
                  <IconButton
                    icon={Trash2}
                    size="icon-sm"
                    label={`Delete ${file.file_name}`}
                    onClick={async () => {
                      // Nothing is removed until the question is answered with yes, as the removal
                      // starts right after it.
                      const agreed = await confirm({
                        title: `Delete “${file.file_name}”?`,
                        confirmLabel: 'Delete',
                        destructive: true,
                      })
                      if (agreed) await attachments.remove(file.id)
                    }}
                  />
                )}
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {canEdit && (
        <FileDrop
          multiple
          title="Add files"
          hint="Scans, price lists, letters: whoever sees the contract sees them."
          onFiles={(files) => void add(files)}
        />
      )}
    </>
  )
}
