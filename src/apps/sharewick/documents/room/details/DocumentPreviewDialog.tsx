import { useQuery } from '@tanstack/react-query'
import { ExternalLink, Pencil, Send } from 'lucide-react'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, DialogFooter, Sheet } from '#core/ui/Dialog.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { useEquity } from '../../../frame/EquityProvider.tsx'
import { Fact, Facts } from '../../../parts/Facts.tsx'
import type { EquityDocument } from '../../../records/documents.ts'
import { documentTypeBySlug, documentTypeSlugFromTags } from '../../documentTypes.ts'
import { DocumentStatusBadge } from '../DocumentStatusBadge.tsx'
import type { DocumentParty } from '../documentParties.ts'
import { FileTypeIcon } from '../FileTypeIcon.tsx'
import { openDocumentFile } from '../files/storedFiles.ts'
import type { SignatureSyncResult } from '../signatures/syncSignatureStatuses.ts'
import { ExtractionHitCard, ExtractionHitSummary } from './ExtractionHitCard.tsx'
import { previewExtractions, useExtractionCorrection } from './previewExtractions.ts'

interface DocumentPreviewDialogProps {
  document: EquityDocument
  parties: readonly DocumentParty[]
  envelope?: SignatureSyncResult
  /** Its other versions, the latest first. */
  versions: readonly EquityDocument[]
  onOpenVersion: (document: EquityDocument) => void
  onEdit: () => void
  onSend: () => void
  onClose: () => void
}

/** Everything about one document: its file, its versions, and what was read from it. */
export function DocumentPreviewDialog({
  document,
  parties,
  envelope,
  versions,
  onOpenVersion,
  onEdit,
  onSend,
  onClose,
}: DocumentPreviewDialogProps) {
  const { canEdit, format } = useEquity()
  const correct = useExtractionCorrection()
  const readings = useQuery(previewExtractions(document))
  const { title, description, file_name, file_url, file_size, mime_type, tags } = document
  // Whoever comes to a signed document wants to read it, not to have it signed.
  const isExecuted = document.status === 'executed'
  const type = documentTypeBySlug(documentTypeSlugFromTags(tags))

  return (
    <Sheet open onOpenChange={onClose} title={title} description={type?.label} size="md">
      <DialogBody className="gap-6">
        {file_url && (
          <section className="flex flex-col gap-3">
            {mime_type?.startsWith('image/') && <Picture address={file_url} title={title} />}
            <div className="flex items-center gap-3 rounded-lg border bg-card px-3 py-2.5">
              <FileTypeIcon fileName={file_name} contentType={mime_type} />
              <div className="min-w-0 flex-1">
                <p className="truncate font-medium">{file_name}</p>
                <p className="text-muted-foreground text-xs">{formatFileSize(file_size ?? 0)}</p>
              </div>
              <Button
                variant={isExecuted ? 'default' : 'outline'}
                size="sm"
                onClick={() => openDocumentFile(document)}
              >
                <ExternalLink aria-hidden />
                Open
              </Button>
            </div>
          </section>
        )}
        <Facts>
          <Fact label="Status">
            <DocumentStatusBadge document={document} envelope={envelope} />
          </Fact>
          <Fact label="About">{parties.map(({ name }) => name).join(', ')}</Fact>
          <Fact label="Executed">
            {document.executed_date && format.formatDate(document.executed_date)}
          </Fact>
          <Fact label="Expires">
            {document.expiry_date && format.formatDate(document.expiry_date)}
          </Fact>
          <Fact label="Added">{format.formatDate(document.created_at)}</Fact>
          <Fact label="Description">{description}</Fact>
        </Facts>
        {versions.length > 0 && (
          <section className="flex flex-col gap-2">
            <h3 className="font-semibold">Other versions</h3>
            <ul className="divide-y rounded-lg border bg-card">
              {versions.map((version) => (
                <li key={version.id}>
                  <button
                    type="button"
                    onClick={() => onOpenVersion(version)}
                    className="flex w-full items-center gap-3 px-3 py-2 text-left hover:bg-muted"
                  >
                    <span className="w-6 text-muted-foreground text-xs">
                      v{version.version_number}
                    </span>
                    <span className="min-w-0 flex-1 truncate">{version.title}</span>
                    <span className="text-muted-foreground text-xs">
                      {format.formatDate(version.created_at)}
                    </span>
                  </button>
                </li>
              ))}
            </ul>
          </section>
        )}
        {file_name && (
          <section className="flex flex-col gap-2">
            <h3 className="font-semibold">Read from this document</h3>
            <QueryView
              query={readings}
              loading={<ListSkeleton items={1} showAvatar={false} />}
              failure="What was read from it could not be loaded."
              empty={
                <p className="text-muted-foreground">
                  Nothing yet. SAFEs and notes that AI reads from this file appear here.
                </p>
              }
            >
              {(hits) =>
                hits.map((hit) => (
                  <div key={hit.table.table + hit.rowId} className="flex flex-col gap-1.5">
                    <ExtractionHitCard
                      hit={hit}
                      onCorrect={canEdit ? (field, text) => correct(hit, field, text) : undefined}
                    />
                    <ExtractionHitSummary hit={hit} />
                  </div>
                ))
              }
            </QueryView>
          </section>
        )}
      </DialogBody>
      {canEdit && (
        <DialogFooter>
          <Button variant="outline" onClick={onEdit}>
            <Pencil aria-hidden />
            Edit
          </Button>
          {file_url && (
            <Button variant={isExecuted ? 'outline' : 'default'} onClick={onSend}>
              <Send aria-hidden />
              Send for signature
            </Button>
          )}
        </DialogFooter>
      )}
    </Sheet>
  )
}

function Picture({ address, title }: { address: string; title: string }) {
  const { url } = useSignedStorageUrl({ url: address })
  return url && <img src={url} alt={title} className="max-h-72 rounded-lg border object-contain" />
}
