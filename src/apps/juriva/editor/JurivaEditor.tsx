/*
 * Shows the document named in the address with its title, matter, status and text, or the dialog
 * for a new one when the address names none. The address detail starts with the document's id and
 * may end in a further word: 'details' opens the edit dialog over the text, and 'send' is passed
 * on to the text editor. The outer component finds the document, the inner one holds what belongs
 * to a single opened document. Page counts flow back from the text editor into the record.
 */
import { ChevronLeft, Columns2, FilePlus2, FileQuestionMark, Pencil } from 'lucide-react'
import { useCallback, useState } from 'react'
import { RecordText } from '#apps/scrivana/public.ts'
import { supabase } from '#core/data/client.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { documentStatuses } from '../documents/documentKinds.ts'
import { EditDocumentDialog } from '../documents/EditDocumentDialog.tsx'
import { NewDocumentDialog } from '../documents/NewDocumentDialog.tsx'
import { optionsOf } from '../parts/looks.tsx'
import { useMatterNames } from '../parts/MatterInput.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { documents, type LegalDocument, useDocument } from '../records/documents.ts'
import { isSample } from '../records/sampled.ts'
import { JurivaPage } from './JurivaPage.tsx'
import { givenNames, paperLooks } from './paperLooks.ts'

/** A word processor for what goes to courts and clients: the address says which document is open. */
export default function JurivaEditor() {
  const { detail, open } = useFrame()
  const { scopeId, canEdit } = useJuriva()
  // The detail '42/details' gives the id '42', and an empty detail gives an empty string, which
  // counts as no document further down.
  const [id] = detail.split('/')
  // Called before the check for an empty id, since hooks must run in the same order on every
  // render.
  const query = useDocument(id)
  // Shown when the query has finished but brought no document.
  const missing = (
    <EmptyState
      icon={FileQuestionMark}
      title="There is no such document"
      description="It was deleted, or is not open to you."
      actionLabel="All documents"
      onAction={() => open('documents')}
      className="m-auto"
    />
  )
  // Someone who can't edit, or has no scope yet, gets an empty view here instead of a dialog.
  if (!id) {
    return canEdit && scopeId ? (
      <NewDocumentDialog
        scopeId={scopeId}
        onCreated={(made) => open(`editor/${made}`)}
        onClose={() => open('documents')}
      />
    ) : null
  }
  return (
    <QueryView
      query={query}
      failure="The document could not be loaded."
      loading={<ListSkeleton items={8} showAvatar={false} />}
    >
      {(document) => (document ? <OpenedDocument key={id} document={document} /> : missing)}
    </QueryView>
  )
}

/**
 * Rendered with the id as its key, so moving to another document mounts it afresh and no open
 * dialog or text state is carried over.
 */
function OpenedDocument({ document }: { document: LegalDocument }) {
  const { id, title, status, matter_id, workspace_id } = document
  const { canEdit } = useJuriva()
  const { open, detail } = useFrame()
  // Undefined while the names are loading or when the paper has no matter; the link under the
  // title is then left out. In the tuple, entry 1 is the title and entry 2 the number.
  const matter = useMatterNames().find(([each]) => each === matter_id)
  // Kept as local state, unlike the edit dialog, so the address goes on naming the open document
  // while a new one is being set up.
  const [isAdding, setAdding] = useState(false)
  const { pages } = document
  // Goes to the text editor as a callback, and stays the same function until the id, the stored
  // count or the right to edit changes.
  const notePages = useCallback(
    (count: number) => {
      // Writes only a count that differs: with 3 pages stored, a report of 3 stops here and one of
      // 4 goes on. Readers without the right to edit and sample documents never write.
      if (!canEdit || count === pages || isSample(id)) return
      // Only for the lists: whoever opens it counts them anew.
      void supabase.from('juriva_documents').update({ pages: count }).eq('id', id).then()
    },
    [id, pages, canEdit],
  )
  return (
    <div className="flex h-full min-h-0 flex-col">
      <header className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-2 border-b px-4 py-2">
        <IconButton
          icon={ChevronLeft}
          size="icon-sm"
          label="All documents"
          onClick={() => open('documents')}
        />
        <div className="min-w-0 flex-1 basis-48">
          <h2 className="truncate font-semibold">{title}</h2>
          {matter && (
            <button
              type="button"
              onClick={() => open(`matter-detail/${matter_id}/documents`)}
              className="block max-w-full truncate text-muted-foreground text-xs hover:underline"
            >
              {matter[2]} · {matter[1]}
            </button>
          )}
        </div>
        {canEdit && (
          <IconButton
            icon={Pencil}
            size="icon-sm"
            label="Rename or move"
            onClick={() => open(`editor/${id}/details`)}
          />
        )}
        <Select
          aria-label="Status"
          size="sm"
          className="w-32"
          value={status}
          options={optionsOf(documentStatuses)}
          onValueChange={(next) => void documents.update({ id, status: next })}
        />
        <Button variant="outline" size="sm" onClick={() => open(`doc-compare/${id}`)}>
          <Columns2 aria-hidden /> Compare
        </Button>
        {canEdit && (
          <Button variant="outline" size="sm" onClick={() => setAdding(true)}>
            <FilePlus2 aria-hidden /> New
          </Button>
        )}
      </header>
      <div className="min-h-0 flex-1">
        {isSample(id) ? (
          <EmptyState
            icon={FilePlus2}
            title="Texts begin with your own matters"
            description="Open your first matter, and write its papers here."
            actionLabel="Open a matter"
            onAction={() => open('matters/new')}
          />
        ) : (
          <RecordText
            table="juriva_documents"
            recordId={id}
            workspaceId={workspace_id}
            given={givenNames}
            branding={paperLooks}
            Page={JurivaPage}
            onPageCount={notePages}
            isSending={detail.endsWith('/send')}
          />
        )}
      </div>
      {canEdit && detail.endsWith('/details') && (
        <EditDocumentDialog document={document} onClose={() => open(`editor/${id}`)} />
      )}
      {isAdding && (
        <NewDocumentDialog
          scopeId={workspace_id}
          matterId={matter_id ?? undefined}
          onCreated={(made) => open(`editor/${made}`)}
          onClose={() => setAdding(false)}
        />
      )}
    </div>
  )
}
