/*
 * Lists the papers of one matter and lets those who may edit add another. The table gets the query
 * itself rather than its rows. Once the dialog reports a new document, its id goes straight into
 * the path of the editor, so the user carries on writing there.
 */
import { FileText, Plus } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { DocumentTable } from '../documents/DocumentTable.tsx'
import { NewDocumentDialog } from '../documents/NewDocumentDialog.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { matterDocuments } from '../records/documents.ts'
import type { MatterTabProps } from './matterTabs.ts'

/** The papers of one matter. */
export default function DocumentsTab({ matter }: MatterTabProps) {
  const { canEdit } = useJuriva()
  const { open } = useFrame()
  // Narrowed to this matter by its id.
  const { query } = matterDocuments.useList(matter.id)
  // The dialog is mounted only while this is true, so it starts afresh on each opening.
  const [isAdding, setAdding] = useState(false)
  // The new paper gets its workspace from the matter itself, not from `useJuriva`, which ties both
  // to the same one.
  return (
    <Section
      title="Documents"
      actions={
        canEdit && (
          <Button variant="outline" size="sm" onClick={() => setAdding(true)}>
            <Plus aria-hidden /> New document
          </Button>
        )
      }
    >
      <DocumentTable
        query={query}
        empty={
          <EmptyState
            icon={FileText}
            title="No documents yet"
            description="Write one here, or bring in a Word file."
          />
        }
      />
      {isAdding && (
        <NewDocumentDialog
          scopeId={matter.workspace_id}
          matterId={matter.id}
          onCreated={(id) => open(`editor/${id}`)}
          onClose={() => setAdding(false)}
        />
      )}
    </Section>
  )
}
