/*
 * Shows generated documents in a table that is searched and filtered by its query, not in the
 * browser's rows. The search text and format become a wish for documents.usePages, whose pages
 * fill the table until readOn has nothing more to offer. One set of commands serves a single row
 * and a selection alike. Marking as delivered goes through state: the command puts its documents
 * there, and the dialog stands open as long as they are held.
 */
import {
  CircleCheck,
  Download,
  FileStack,
  SearchX,
  Send,
  Signature,
  Trash2,
  Undo2,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import {
  deleteDocuments,
  documents,
  type GeneratedDocument,
  unmarkDelivered,
} from '../records/documents.ts'
import { DeliveryDialog } from './DeliveryDialog.tsx'
import { downloadDocuments } from './downloadDocuments.ts'
import { canBeSigned, haveSigned } from './haveSigned.ts'

const idOf = ({ id }: GeneratedDocument) => id
/**
 * The keys are the values of output_format, used both by the filter and for the badge. A format
 * without an entry shows its raw value in the badge and can't be picked in the filter.
 */
const formats = { pdf: 'PDF', docx: 'Word', html: 'HTML' } as Record<string, string>

interface DocumentTableProps {
  /** Only those of one run. */
  runId?: string
}

/** What was made of templates, to be had again as it was. */
export function DocumentTable({ runId }: DocumentTableProps) {
  const { workspaceId, canEdit } = usePatternly()
  const { shortMoment } = useNotation()
  const navigate = useNavigate()
  const [search, setSearch] = useState('')
  const [format, setFormat] = useState('any')
  // The documents the delivery dialog was opened for, or undefined while it is closed. They are
  // held apart from the table's selection, so a later change there doesn't alter what gets marked.
  const [delivered, setDelivered] = useState<GeneratedDocument[]>()
  // The field shows each letter from search at once, while the query waits for the settled text.
  const settled = useSettled(search)
  // Kept as the same object until one of its inputs changes. A filter that isn't set adds no key
  // at all: format 'pdf' outside a run gives only: { output_format: 'pdf' }, and 'any' never
  // reaches the query.
  const wish = useMemo(
    () => ({
      search: { text: settled, columns: ['search_text'] },
      only: {
        ...(runId && { bulk_run_id: runId }),
        ...(format !== 'any' && { output_format: format }),
      },
    }),
    [settled, format, runId],
  )
  const { query, readOn } = documents.usePages(workspaceId, wish)
  const columns = useMemo(
    (): Column<GeneratedDocument>[] => [
      {
        id: 'title',
        header: 'Document',
        minWidth: 220,
        cell: ({ title }) => <span dir="auto">{title}</span>,
      },
      {
        id: 'template',
        header: 'Template',
        spare: 1,
        cell: ({ template_title, template_version }) => `${template_title} · v${template_version}`,
      },
      {
        id: 'format',
        header: 'Format',
        width: 80,
        cell: ({ output_format }) => <Badge>{formats[output_format] ?? output_format}</Badge>,
      },
      {
        id: 'made',
        header: 'Made',
        width: 150,
        cell: ({ created_at }) => shortMoment(created_at),
      },
      {
        id: 'delivered',
        header: 'Delivered',
        width: 140,
        spare: 2,
        // Any status other than 'delivered' leaves the cell empty. The text beside the tick is the
        // stored key, such as 'post'.
        cell: ({ delivery_status, delivery_target }) =>
          delivery_status === 'delivered' && (
            <span className="flex items-center gap-1.5">
              <CircleCheck aria-hidden className="size-4 text-success" /> {delivery_target}
            </span>
          ),
      },
    ],
    [shortMoment],
  )
  // A row passes itself as a list of one, so each command here must work for one document and for
  // several.
  const commandsOf = (chosen: GeneratedDocument[]): Command[] => {
    // Keeps the command ids of different rows apart: a single document puts its own id at the end,
    // while a larger selection ends in 'chosen'.
    const id = chosen.length === 1 ? chosen[0]!.id : 'chosen'
    return [
      {
        id: `document.download.${id}`,
        label: 'Download',
        icon: Download,
        run: () => downloadDocuments(chosen),
      },
      {
        id: `document.sign.${id}`,
        label: 'Have it signed',
        icon: Signature,
        available: canEdit && chosen.length === 1,
        // The parties are checked before anything is created, since haveSigned doesn't check them
        // itself. Its result is the id the next page is opened with, so the navigation has to wait
        // for it.
        run: async () => {
          if (!canBeSigned(chosen[0]!)) {
            toast.warning('Nobody can be asked to sign it', {
              description: 'Generate it again, and add each signing party with an e-mail address.',
            })
            return
          }
          const agreementId = await haveSigned(chosen[0]!)
          await navigate(`/inkseal/documents/${agreementId}`)
        },
      },
      {
        id: `document.deliver.${id}`,
        label: 'Mark as delivered…',
        icon: Send,
        available: canEdit,
        run: () => setDelivered(chosen),
      },
      {
        id: `document.undeliver.${id}`,
        label: 'Not delivered',
        icon: Undo2,
        available: canEdit && chosen.some(({ delivery_status }) => delivery_status),
        // Passes on only documents that have a status, by the same test that makes the command
        // available. Of three chosen with one marked, just that one is changed.
        run: () => unmarkDelivered(chosen.filter(({ delivery_status }) => delivery_status)),
      },
      {
        id: `document.delete.${id}`,
        label: 'Delete',
        icon: Trash2,
        destructive: true,
        available: canEdit,
        // Nothing is deleted until the question is answered with yes. One document is named in it,
        // several are counted.
        run: async () => {
          const isSure = await confirm({
            title:
              chosen.length === 1
                ? `Delete “${chosen[0]!.title}”?`
                : `Delete ${chosen.length} documents?`,
            description: 'They can’t be brought back.',
            confirmLabel: 'Delete',
            destructive: true,
          })
          if (isSure) await deleteDocuments(chosen)
        },
      },
    ]
  }
  // Tells an empty result from an empty list. It reads the search as typed, not as settled, and
  // leaves runId out, so a run without documents says "No documents yet".
  const isNarrowed = Boolean(search) || format !== 'any'
  return (
    <>
      <Toolbar>
        <SearchField label="Search documents" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Format"
          className="w-36"
          value={format}
          onValueChange={setFormat}
          options={[
            { value: 'any', label: 'All formats' },
            ...Object.entries(formats).map(([value, label]) => ({ value, label })),
          ]}
        />
      </Toolbar>
      <DataTable
        label="Documents"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={idOf}
        fill
        onOpen={(document) => void downloadDocuments([document])}
        rowCommands={(document) => commandsOf([document])}
        selectionCommands={commandsOf}
        empty={
          isNarrowed ? (
            <EmptyState icon={SearchX} title="No documents found" />
          ) : (
            <EmptyState
              icon={FileStack}
              title="No documents yet"
              description="Choose a template and fill it in, or make one for each row of a list."
            />
          )
        }
      />
      {readOn && (
        <Button variant="outline" size="sm" className="self-center" onClick={readOn}>
          Show more
        </Button>
      )}
      {delivered && (
        <DeliveryDialog documents={delivered} onClose={() => setDelivered(undefined)} />
      )}
    </>
  )
}

/**
 * The tab's props go unused. Without a runId the table isn't narrowed to one run.
 */
export default function DocumentList(_: LibraryTabProps) {
  return <DocumentTable />
}
