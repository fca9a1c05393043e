/*
 * Lists a practice's documents page by page, as a table or as cards, with search, a status filter
 * and sorting. Search text, status and sort are gathered into one wish for the paged query, and
 * both layouts show the same result. Matter names are looked up once here and handed down as text.
 * The address decides whether the dialog for a new document is open, so the add command only has
 * to open a place.
 */
import { FileText, LayoutGrid, List, Plus, SearchX } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import type { Sort } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { optionsOf } from '../parts/looks.tsx'
import { useMatterNames } from '../parts/MatterInput.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { documents, useDocumentVersions } from '../records/documents.ts'
import { DocumentTable } from './DocumentTable.tsx'
import { documentCommands } from './documentCommands.ts'
import { documentStatuses } from './documentKinds.ts'
import { JurivaDocumentCard } from './JurivaDocumentCard.tsx'
import { NewDocumentDialog } from './NewDocumentDialog.tsx'

const columns = ['title']
/**
 * Anything stored other than 'cards', including nothing at all, gives the table.
 */
const readLayout = (stored: unknown) => (stored === 'cards' ? 'cards' : 'table')

/** The papers of all matters, the one that somebody wrote in last first. */
export default function JurivaDocuments() {
  const { scopeId, canEdit } = useJuriva()
  const { open, detail } = useFrame()
  const [layout, setLayout] = useStoredValue('juriva-documents', readLayout)
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState('')
  // An empty column means that no order was chosen, and the query then gets no sort.
  const [sort, setSort] = useState<Sort>({ column: '', direction: 'asc' })
  const text = useSettled(search)
  // Empty choices are left out of the wish instead of being sent as empty strings: with status ''
  // and no sort column it holds the search alone, while status 'draft' adds only: { status:
  // 'draft' }. The memo keeps the same object until one of the three changes.
  const wish = useMemo(
    () => ({
      search: { text, columns },
      ...(status && { only: { status } }),
      ...(sort.column && { sort }),
    }),
    [text, status, sort],
  )
  const { query, readOn } = documents.usePages(scopeId, wish)
  // Without a scope no rows are handed on, whatever the query holds.
  const shown = { ...query, data: scopeId ? query.data : undefined }
  const names = useMatterNames()
  // Keyed by the first entry of each tuple, the matter's id, so that a row finds its matter
  // without a walk through the list.
  const matters = useMemo(() => new Map(names.map((name) => [name[0], name])), [names])
  const matterOf = useCallback(
    (id: string | null) => {
      // The tuple holds id, title, number and client in that order. A matter titled 'Lease' with
      // the client 'Tenant' reads 'Tenant — Lease', one without a client just 'Lease', and a null
      // or unknown id gives a dash.
      const [, title, , client] = matters.get(id ?? '') ?? []
      return title ? [client, title].filter(Boolean).join(' — ') : '—'
    },
    [matters],
  )
  // Only the cards need versions from here, since the table looks up its own. The hook still has
  // to run in both layouts, so the table layout passes it an empty list.
  const versionOf = useDocumentVersions(
    layout === 'cards' ? (shown.data?.map(({ id }) => id) ?? []) : [],
  )
  const add: Command = {
    id: 'document.add',
    label: 'New document',
    icon: Plus,
    available: canEdit && Boolean(scopeId),
    // The part after the slash comes back as detail, and 'new' is what opens the dialog below.
    // Closing it opens 'documents' again, which clears the detail.
    run: () => open('documents/new'),
  }
  useCommands([add])
  const empty =
    search || status ? (
      <EmptyState icon={SearchX} title="No documents found" />
    ) : (
      <EmptyState
        icon={FileText}
        title="No documents yet"
        description="Briefs, contracts and letters, each with its versions."
        command={add}
      />
    )
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <SearchField label="Search documents" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Status"
          className="w-36"
          value={status}
          onValueChange={setStatus}
          options={[{ value: '', label: 'Any status' }, ...optionsOf(documentStatuses)]}
        />
        <div className="ml-auto flex items-center gap-2">
          <SegmentedControl
            label="Layout"
            value={layout}
            onValueChange={setLayout}
            options={[
              { value: 'table', name: 'Table', label: <List aria-hidden /> },
              { value: 'cards', name: 'Cards', label: <LayoutGrid aria-hidden /> },
            ]}
          />
          <CommandButton command={add} variant="default" />
        </div>
      </Toolbar>
      {layout === 'cards' ? (
        <QueryView query={shown} failure="The documents could not be loaded." empty={empty}>
          {(rows) => (
            <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,16rem),1fr))] gap-3">
              {rows.map((document) => (
                <li key={document.id}>
                  <JurivaDocumentCard
                    document={document}
                    version={versionOf(document.id)}
                    client={matters.get(document.matter_id ?? '')?.[3]}
                    commands={canEdit ? documentCommands(document, open) : []}
                    onOpen={(id) => open(`editor/${id}`)}
                  />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      ) : (
        <DocumentTable
          query={shown}
          matterOf={matterOf}
          order={{ sort, onSort: setSort }}
          fill
          empty={empty}
        />
      )}
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show more
        </Button>
      )}
      {detail === 'new' && canEdit && scopeId && (
        <NewDocumentDialog
          scopeId={scopeId}
          onCreated={(id) => open(`editor/${id}`)}
          onClose={() => open('documents')}
        />
      )}
    </>
  )
}
