import {
  Archive,
  ExternalLink,
  FilePenLine,
  FilePlus2,
  Files,
  FolderOpen,
  FolderUp,
  Pencil,
  Plus,
  ScanText,
  Send,
  Trash2,
} from 'lucide-react'
import { type DragEvent, Suspense, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useLiveRows } from '#core/data/liveRows.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { ConfirmDeleteDialog } from '#core/ui/ConfirmDeleteDialog.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useImportTarget } from '../../frame/fileDrop/importTarget.ts'
import { useSoughtText } from '../../frame/navigation/useSoughtText.ts'
import { useColumns } from '../../parts/useColumns.ts'
import {
  deleteDocuments,
  type EquityDocument,
  useEquityDocuments,
} from '../../records/documents.ts'
import { useGrants } from '../../records/grants.ts'
import { useRounds } from '../../records/rounds.ts'
import { useShareholders } from '../../records/shareholders.ts'
import { documentStatusLabels } from '../documentTypes.ts'
import { DocumentPreviewDialog } from './details/DocumentPreviewDialog.tsx'
import { documentColumns, type ListedDocument } from './documentColumns.tsx'
import { filterEquityDocuments, summarizeExpiringDocuments } from './documentList.ts'
import { partyFinder } from './documentParties.ts'
import { EditDocumentDialog } from './EditDocumentDialog.tsx'
import { collectForExtraction } from './files/collectForExtraction.ts'
import { openDocumentFile } from './files/storedFiles.ts'
import { zipDocuments } from './files/zipDocuments.ts'
import { AddDocumentsDialog } from './intake/AddDocumentsDialog.tsx'
import type { DroppedFile } from './intake/analyzeIntakeFiles.ts'
import { collectDroppedFiles } from './intake/collectDroppedFiles.ts'
import { FolderImportDialog } from './intake/FolderImportDialog.tsx'
import { NewDocumentDialog } from './NewDocumentDialog.tsx'
import { scoreDataRoomChecklist } from './readiness/checklist.ts'
import { ReadinessSheet } from './readiness/ReadinessSheet.tsx'
import { roomSections, SectionRail, sectionOf } from './SectionRail.tsx'
import { SendForSignatureDialog } from './signatures/SendForSignatureDialog.tsx'
import { useSignatureStatuses } from './signatures/useSignatureStatuses.ts'
import type { SignerInput } from './signatures/validateSigners.ts'
import { groupDocumentVersions } from './versions.ts'

const ContractStudio = lazyView(() => import('../studio/ContractStudio.tsx'))

const statusOptions = [
  { value: 'all', label: 'Any status' },
  ...Object.entries(documentStatusLabels).map(([value, label]) => ({ value, label })),
]

type Open =
  | { dialog: 'folder' | 'files'; files?: readonly DroppedFile[] }
  | { dialog: 'new' | 'readiness' }
  | { dialog: 'edit'; id: string }
  | { dialog: 'send'; id: string; signers?: readonly SignerInput[] }
  | { dialog: 'read'; files: File[] }

const UploadSafeDialog = lazyView(async () => ({
  default: (await import('../../intake/extraction/UploadSafeDialog.tsx')).UploadSafeDialog,
}))

/** All papers of a company: sorted, searched, sent for signature. */
export default function DataRoom() {
  const { company, companyId, canEdit, settings } = useEquity()
  const { documents, query, deleteDocument, updateDocument } = useEquityDocuments(companyId)
  const { shareholders } = useShareholders(companyId)
  const { rounds } = useRounds(companyId)
  const { grants } = useGrants(companyId)
  const envelopes = useSignatureStatuses(companyId, documents)
  const [open, setOpen] = useState<Open>()
  const [inStudio, setInStudio] = useState(false)
  /** The studio filed a document for its signers alone. Unless it is sent, only the draft stays. */
  const filedForSigners = useRef(false)
  const addButton = useRef<HTMLButtonElement>(null)
  const [previewedId, setPreviewedId] = useState<string>()
  const [deleted, setDeleted] = useState<readonly EquityDocument[]>()
  const [search, setSearch] = useSoughtText()
  const [statusFilter, setStatusFilter] = useState('all')
  const [section, setSection] = useState('all')
  const [isOver, setOver] = useState(false)
  const selection = useRowSelection()
  useLiveRows(['sharewick_docusign_envelopes'], 'company_id', companyId)
  useLiveRows(['inkseal_documents'], 'workspace_id', company.workspace_id)

  const columnParts = useColumns()
  const columns = useMemo(() => documentColumns(columnParts), [columnParts])
  const partiesOf = useMemo(
    () => partyFinder({ shareholders, rounds, grants }),
    [shareholders, rounds, grants],
  )
  const groups = useMemo(() => groupDocumentVersions(documents), [documents])
  const sections = useMemo(() => roomSections(groups.map(({ latest }) => latest)), [groups])
  const checked = useMemo(() => scoreDataRoomChecklist(documents), [documents])
  const expiring = useMemo(() => summarizeExpiringDocuments(documents), [documents])

  // A search finds older versions too; each document then stands in the list once, as its latest one.
  const listed = useMemo((): ListedDocument[] | undefined => {
    if (!query.data) return undefined
    const found = new Set(filterEquityDocuments(documents, { statusFilter, searchQuery: search }))
    return groups
      .filter(
        ({ latest, docs }) =>
          (section === 'all' || sectionOf(latest) === section) &&
          (statusFilter === 'all' ? docs.some((each) => found.has(each)) : found.has(latest)),
      )
      .map(({ latest, older }) => ({
        document: latest,
        older,
        parties: partiesOf(latest),
        envelope: envelopes.get(latest.id),
      }))
  }, [query.data, documents, groups, section, statusFilter, search, partiesOf, envelopes])

  const byId = (id: string | undefined) => documents.find((document) => document.id === id)
  const previewed = byId(previewedId)
  const close = () => setOpen(undefined)

  const addFiles: Command = {
    id: 'document.addFiles',
    label: 'Add files',
    icon: Files,
    available: canEdit,
    run: () => setOpen({ dialog: 'files' }),
  }
  const importFolder: Command = {
    id: 'document.importFolder',
    label: 'Import a folder',
    icon: FolderUp,
    available: canEdit,
    run: () => setOpen({ dialog: 'folder' }),
  }
  const addOne: Command = {
    id: 'document.add',
    label: 'New document',
    icon: FilePlus2,
    available: canEdit,
    run: () => setOpen({ dialog: 'new' }),
  }
  const writeAgreement: Command = {
    id: 'document.write',
    label: 'Write an agreement',
    icon: FilePenLine,
    available: settings.features.docStudio,
    run: () => setInStudio(true),
  }
  useCommands([addFiles, importFolder, addOne, writeAgreement])

  const commandsOf = ({ document }: ListedDocument): Command[] => {
    const { id, file_url, status } = document
    const openFile: Command = {
      id: `document.open.${id}`,
      label: 'Open file',
      icon: ExternalLink,
      available: Boolean(file_url),
      run: () => openDocumentFile(document),
    }
    if (!canEdit) return [openFile]
    return [
      openFile,
      {
        id: `document.edit.${id}`,
        label: 'Edit',
        icon: Pencil,
        run: () => setOpen({ dialog: 'edit', id }),
      },
      {
        id: `document.send.${id}`,
        label: 'Send for signature',
        icon: Send,
        available: Boolean(file_url),
        run: () => setOpen({ dialog: 'send', id }),
      },
      {
        id: `document.archive.${id}`,
        label: 'Archive',
        icon: Archive,
        available: status !== 'archived',
        run: () => updateDocument({ id, status: 'archived' }),
      },
      {
        id: `document.delete.${id}`,
        label: 'Delete',
        icon: Trash2,
        destructive: true,
        run: () => setDeleted([document]),
      },
    ]
  }

  const extract = async (selected: readonly EquityDocument[]) => {
    const taken = await collectForExtraction(selected)
    if (!taken) return
    setPreviewedId(undefined)
    selection.select(taken.rest.map(({ id }) => id))
    setOpen({ dialog: 'read', files: taken.files })
  }

  const commandsOfSelection = (rows: ListedDocument[]): Command[] => {
    const selected = rows.map(({ document }) => document)
    return [
      {
        id: 'document.zip',
        label: 'Download',
        icon: FolderOpen,
        run: () => zipDocuments(selected, company.name),
      },
      ...(canEdit
        ? [
            {
              id: 'document.extract',
              label: 'Read with AI',
              icon: ScanText,
              run: () => extract(selected),
            },
          ]
        : []),
      ...(canEdit
        ? [
            {
              id: 'document.deleteSelected',
              label: 'Delete',
              icon: Trash2,
              run: () => setDeleted(selected),
            },
          ]
        : []),
    ]
  }

  const remove = (chosen: readonly EquityDocument[]) => {
    if (chosen.some(({ id }) => id === previewedId)) setPreviewedId(undefined)
    return deleteDocuments(chosen)
  }

  // Beside the room itself: on the page's header, say, or from the clipboard.
  useImportTarget((files) => {
    const dropped = files.map((file) => ({ file, relativePath: file.name }))
    setOpen({ dialog: 'files', files: dropped })
  }, true)

  const hasFiles = (event: DragEvent) => canEdit && event.dataTransfer.types.includes('Files')
  const take = async (event: DragEvent) => {
    const isFolder = [...event.dataTransfer.items].some(
      (item) => item.webkitGetAsEntry?.()?.isDirectory,
    )
    const files = await collectDroppedFiles(event.dataTransfer)
    if (files.length === 0) return toast.warning('No files found in the selection.')
    return setOpen({ dialog: isFolder ? 'folder' : 'files', files })
  }

  const suggested = (document: EquityDocument) => {
    const holder = shareholders.find(({ id }) => id === document.shareholder_id)
    return holder && [{ name: holder.name, email: holder.email ?? '' }]
  }
  const isFiltered = search.trim() !== '' || statusFilter !== 'all' || section !== 'all'
  const intake = { companyId, companyName: company.name, shareholders, onClose: close }
  const chosen = open && 'id' in open ? byId(open.id) : undefined
  const deletion = `Delete ${plural(deleted?.length ?? 0, 'document')}`

  if (inStudio) {
    return (
      <ContractStudio
        onClose={() => {
          flushSync(() => setInStudio(false))
          addButton.current?.focus()
        }}
        onSend={({ document, signers }) => {
          setInStudio(false)
          filedForSigners.current = true
          setOpen({ dialog: 'send', id: document.id, signers })
        }}
      />
    )
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: "Add" does the same by keyboard.
    <div
      onDragOver={(event) => {
        if (!hasFiles(event)) return
        event.preventDefault()
        // Elsewhere in the window, files are taken for lists of stakeholders.
        event.stopPropagation()
        setOver(true)
      }}
      onDragLeave={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false)
      }}
      onDrop={(event) => {
        if (!hasFiles(event)) return
        event.preventDefault()
        event.stopPropagation()
        setOver(false)
        void take(event)
      }}
      className={cn(
        'flex min-h-0 flex-1 flex-col gap-4 rounded-lg',
        isOver && 'outline-2 outline-primary outline-dashed outline-offset-8',
      )}
    >
      <Toolbar>
        <SearchField
          label="Search documents"
          value={search}
          onValueChange={setSearch}
          className="w-44 xl:w-64"
        />
        <Select
          aria-label="Section"
          options={sections.map(({ key, label, count }) => ({ value: key, label, detail: count }))}
          value={section}
          onValueChange={setSection}
          className="w-40 xl:hidden"
        />
        <Select
          aria-label="Status"
          options={statusOptions}
          value={statusFilter}
          onValueChange={setStatusFilter}
          className="w-36"
        />
        {expiring.count > 0 && (
          <span
            title={expiring.soonestTitles.join('\n')}
            className="whitespace-nowrap text-warning text-xs"
          >
            {plural(expiring.count, 'document')} {expiring.count === 1 ? 'expires' : 'expire'} soon
          </span>
        )}
        <Button
          variant="ghost"
          size="sm"
          className="ml-auto"
          onClick={() => setOpen({ dialog: 'readiness' })}
        >
          <Ring label="" fraction={checked.score / 100} size={16} strokeWidth={2.5} />
          Checklist {checked.matchedCount}/{checked.totalCount}
        </Button>
        <CommandButton
          command={writeAgreement}
          variant="outline"
          size="sm"
          // In small windows it stands in the menu beside it, which is for those who add papers.
          className={cn(canEdit && 'max-xl:hidden')}
        />
        {canEdit && (
          <DropdownMenu
            align="end"
            trigger={
              <Button ref={addButton} size="sm">
                <Plus aria-hidden />
                Add
              </Button>
            }
          >
            <CommandItem command={importFolder} />
            <CommandItem command={addFiles} />
            <CommandItem command={addOne} />
            <CommandItem command={writeAgreement} />
          </DropdownMenu>
        )}
      </Toolbar>
      <div className="flex min-h-0 flex-1 items-start gap-5">
        {documents.length > 0 && (
          <SectionRail sections={sections} value={section} onValueChange={setSection} />
        )}
        <DataTable
          label="Documents"
          className="max-h-full min-w-0 flex-1"
          columns={columns}
          rows={listed}
          query={query}
          fill
          defaultSort={{ column: 'type', direction: 'asc' }}
          rowId={({ document }) => document.id}
          onOpen={({ document }) => setPreviewedId(document.id)}
          rowCommands={commandsOf}
          selection={selection}
          selectionCommands={commandsOfSelection}
          empty={
            isFiltered ? (
              <EmptyState
                icon={FolderOpen}
                title="No document fits"
                description="Try another word, or show all sections."
              />
            ) : (
              <EmptyState
                icon={FolderOpen}
                title="No documents yet"
                description="Drop a folder with the company’s papers here. They are sorted by themselves."
                {...(canEdit && {
                  actionLabel: 'Import a folder',
                  onAction: importFolder.run,
                  secondaryAction: { label: 'Add files', onClick: addFiles.run },
                })}
              />
            )
          }
        />
      </div>
      {previewed && (
        <DocumentPreviewDialog
          document={previewed}
          parties={partiesOf(previewed)}
          envelope={envelopes.get(previewed.id)}
          versions={
            groups
              .find(({ docs }) => docs.includes(previewed))
              ?.docs.filter((each) => each !== previewed) ?? []
          }
          onOpenVersion={({ id }) => setPreviewedId(id)}
          onEdit={() => setOpen({ dialog: 'edit', id: previewed.id })}
          onSend={() => setOpen({ dialog: 'send', id: previewed.id })}
          onClose={() => setPreviewedId(undefined)}
        />
      )}
      {open?.dialog === 'folder' && <FolderImportDialog {...intake} files={open.files} />}
      {open?.dialog === 'files' && (query.data || query.error) && (
        <AddDocumentsDialog {...intake} documents={query.data} files={open.files} />
      )}
      {open?.dialog === 'new' && <NewDocumentDialog onClose={close} />}
      {open?.dialog === 'readiness' && <ReadinessSheet checked={checked} onClose={close} />}
      {open?.dialog === 'edit' && chosen && (
        <EditDocumentDialog document={chosen} onClose={close} />
      )}
      {open?.dialog === 'send' && chosen && (
        <SendForSignatureDialog
          document={chosen}
          companyId={companyId}
          companyName={company.name}
          suggested={open.signers ?? suggested(chosen)}
          onSent={() => {
            filedForSigners.current = false
          }}
          onClose={() => {
            close()
            if (filedForSigners.current) void deleteDocument(chosen).catch(() => {})
            filedForSigners.current = false
          }}
        />
      )}
      {open?.dialog === 'read' && (
        <Suspense>
          <UploadSafeDialog files={open.files} onClose={close} />
        </Suspense>
      )}
      <ConfirmDeleteDialog
        pending={
          deleted && {
            title: `${deletion}?`,
            description:
              'The files and their records are permanently removed from the data room. This cannot be undone.',
            confirmLabel: deletion,
            onConfirm: () => remove(deleted),
          }
        }
        onDismiss={() => setDeleted(undefined)}
      />
    </div>
  )
}
