import { useQuery } from '@tanstack/react-query'
import { FileQuestionMark } from 'lucide-react'
import { useEffect } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { RecordFrame } from '../editor/DocumentEditor.tsx'
import { LoadedDocument } from '../editor/LoadedDocument.tsx'
import { PageSkeleton } from '../editor/PageSkeleton.tsx'
import { ScrivanaOverlayProvider } from '../frame/overlayContext.ts'
import { useScrivanaUiState } from '../frame/uiState.ts'

interface RecordTextProps extends RecordFrame {
  /** One that its app opened for this with `app.hold_texts`. */
  table: string
  recordId: string
  workspaceId: string
  /** Shows what the names in the text stand for, as its readers and signers see it. */
  isFilledIn?: boolean
  /** Opens with the dialog that sends it to be signed. */
  isSending?: boolean
}

/** The document of a record; null for readers of one without a text. It is begun when its first writer opens it. */
const recordText = (table: string, recordId: string) =>
  tableQuery<string | null>({
    key: ['scrivana-record-text', table, recordId],
    tables: [],
    staleTime: Number.POSITIVE_INFINITY,
    read: () => callDatabase('open_record_text', { p_table: table, p_record_id: recordId }),
  })

/**
 * The text of another app's record, written where the record is shown, with all that a document has: versions,
 * comments, signing fields, files. It fills the height of its room.
 */
export default function RecordText({
  table,
  recordId,
  workspaceId,
  isFilledIn = false,
  isSending = false,
  ...record
}: RecordTextProps) {
  // What the record doesn't know is what its writer has to add.
  const ui = useScrivanaUiState({
    rightSidebarPanel: 'variables',
    conditionalPreview: isFilledIn,
  })
  const { setSendDialogOpen } = ui
  useEffect(() => {
    if (isSending) setSendDialogOpen(true)
  }, [isSending, setSendDialogOpen])
  useLiveRows(['scrivana_documents'], 'workspace_id', workspaceId)
  const missing = (
    <EmptyState
      icon={FileQuestionMark}
      title="No text yet"
      description="Nobody has written it so far."
      className="m-auto"
    />
  )
  return (
    <ScrivanaOverlayProvider value={ui}>
      <QueryView
        query={useQuery(recordText(table, recordId))}
        failure="The text could not be loaded."
        loading={<PageSkeleton />}
      >
        {(id) =>
          id ? <LoadedDocument key={id} id={id} missing={missing} record={record} /> : missing
        }
      </QueryView>
    </ScrivanaOverlayProvider>
  )
}
