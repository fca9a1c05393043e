import { useQuery } from '@tanstack/react-query'
import { Archive, FileText, SearchX, Star } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { useMayHire } from '#core/workspaces/useMayHire.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { matchesSearch } from '#lib/text.ts'
import { EverywhereOverlays } from '../frame/DocumentOverlays.tsx'
import { useScrivanaOverlayContext } from '../frame/overlayContext.ts'
import { panelAt } from '../frame/panels.ts'
import { documentStatuses } from '../records/documentStatuses.ts'
import {
  documentList,
  documentsWith,
  type ScrivanaDocument,
  titleOf,
} from '../records/documents.ts'
import { folderRecords } from '../records/folders.ts'
import { useDocumentHandlers } from '../records/useDocumentHandlers.ts'
import { DocumentsHeader } from './DocumentsHeader.tsx'
import { DocumentTable } from './DocumentTable.tsx'
import { QuickStartGrid } from './QuickStartGrid.tsx'
import { WordImportDialog } from './WordImportDialog.tsx'

const anyStatus = { value: '', label: 'Any status' }
const statusOptions = [
  anyStatus,
  ...documentStatuses.map(({ value, label, dot }) => ({
    value,
    label,
    icon: <span aria-hidden className={`size-2 rounded-full ${dot}`} />,
  })),
]

const none: string[] = []

/** Every word occurs in the document's name, kind or status. */
const fits = (document: ScrivanaDocument, search: string) =>
  search.split(/\s+/).every((word) => matchesSearch(word, [titleOf(document), document.category]))

/** The documents of a workspace: all of them, those of one folder, the starred or the archived ones. */
export default function DocumentsView() {
  const { view, detail: folderId } = useFrame()
  const { currentWorkspace } = useWorkspace()
  const ui = useScrivanaOverlayContext()
  const { canCreate, handleCreateDoc, handleImported } = useDocumentHandlers()
  const mayHire = useMayHire()
  const query = useQuery(documentList(currentWorkspace?.id))
  const { rows: folders } = folderRecords.useList(currentWorkspace?.id)
  const [search, setSearch] = useListState('search', '')
  const sought = useSettled(search.trim(), 250)
  const textSearch = useQuery(documentsWith(currentWorkspace?.id, sought))
  const inText = textSearch.data ?? none
  const [status, setStatus] = useListState('status', '')
  const [isImporting, setImporting] = useState(false)

  const folder = folders.find(({ id }) => id === folderId)
  const isHome = view === 'documents' && !folderId
  const here = query.data?.filter(
    (document) =>
      document.is_archived === (view === 'archive') &&
      (view !== 'starred' || document.is_starred) &&
      (!folderId || document.folder_id === folderId),
  )
  const shown = here?.filter(
    (document) =>
      (!status || document.status === status) &&
      (fits(document, search.trim()) || (search.trim() !== '' && inText.includes(document.id))),
  )
  const create = () => handleCreateDoc(folderId || null)
  const openTemplates =
    panelAt('templateLibraryOpen') &&
    ((template?: string) => {
      ui.setChosenTemplate(template)
      ui.setTemplateLibraryOpen(true)
    })
  // Another app leads to the template for what it is about.
  const [params, setParams] = useSearchParams()
  const wanted = params.get('template')
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each address, which stays a moment longer.
  useEffect(() => {
    if (!wanted || !openTemplates) return
    openTemplates(wanted)
    setParams({}, { replace: true })
  }, [wanted])
  const openGenerate = panelAt('aiGenerateOpen') && (() => ui.setAiGenerateOpen(true))
  const label = { starred: 'Starred', archive: 'Archive' }[view] ?? folder?.name

  return (
    <>
      <DocumentsHeader
        label={label}
        documentCount={here?.length ?? 0}
        // Whoever hires finds the templates for that.
        onOpenTemplateLibrary={mayHire && openTemplates ? () => openTemplates() : undefined}
        {...(canCreate && {
          onCreateDocument: create,
          onOpenAIGenerate: openGenerate,
          onOpenImport: () => setImporting(true),
        })}
      />
      {isHome && canCreate && openTemplates && (
        <QuickStartGrid onOpenTemplateLibrary={openTemplates} />
      )}
      {(here?.length ?? 0) > 0 && (
        <Toolbar>
          <SearchField label="Search documents" value={search} onValueChange={setSearch} />
          <Select
            aria-label="Status"
            value={status}
            onValueChange={setStatus}
            options={statusOptions}
            className="w-36"
          />
        </Toolbar>
      )}
      <DocumentTable
        documents={shown}
        folders={folders}
        query={query}
        empty={
          textSearch.error ? (
            <LoadFailure
              title="The texts could not be searched."
              error={textSearch.error}
              onRetry={textSearch.refetch}
            />
          ) : here?.length ? (
            <EmptyState icon={SearchX} title="No documents found" description="Try other words." />
          ) : (
            <NoDocuments view={view} onCreate={canCreate ? create : undefined} />
          )
        }
      />
      <EverywhereOverlays />
      {isImporting && (
        <WordImportDialog open onOpenChange={setImporting} onImport={handleImported} />
      )}
    </>
  )
}

function NoDocuments({ view, onCreate }: { view: string; onCreate?: () => Promise<void> }) {
  if (view === 'starred') {
    return (
      <EmptyState
        icon={Star}
        title="Nothing starred"
        description="Star the documents that you come back to; they stand here."
      />
    )
  }
  if (view === 'archive') {
    return (
      <EmptyState
        icon={Archive}
        title="Nothing archived"
        description="What is done with goes here, out of the way and easy to restore."
      />
    )
  }
  return (
    <EmptyState
      icon={FileText}
      title="No documents yet"
      {...(onCreate
        ? {
            description:
              'Write a contract, a proposal or a letter, or bring in the Word file that you have.',
            actionLabel: 'New Document',
            onAction: onCreate,
          }
        : { description: 'What your colleagues write stands here.' })}
    />
  )
}
