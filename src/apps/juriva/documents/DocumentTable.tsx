/*
 * Lays out legal documents as rows of the shared data table, with a matter column only where the
 * caller can name matters. The version shown in a row comes from a lookup built on the ids of the
 * loaded rows, while type and status turn into labels, icons and tones through the maps in
 * documentKinds. Opening a row leads to its editor address, and row commands exist only for those
 * who may edit.
 */
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { type Column, DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { useNotation } from '#core/ui/notation.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { lookOf } from '../parts/looks.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { type LegalDocument, useDocumentVersions } from '../records/documents.ts'
import { documentCommands } from './documentCommands.ts'
import { documentStatuses, documentTypeOf } from './documentKinds.ts'

const idOf = ({ id }: LegalDocument) => id

interface DocumentTableProps {
  query: QueryState<LegalDocument[]>
  /** Names a document's matter, where several are listed. */
  matterOf?: (id: string | null) => string
  /**
   * Held by the caller, so that the chosen order can also shape the query that fetches the rows.
   * It reaches the table through the rest props.
   */
  order?: { sort: Sort; onSort: (sort: Sort) => void }
  fill?: boolean
  empty: React.ReactNode
}

/** Documents as a table; a press opens the editor. */
export function DocumentTable({ query, matterOf, ...table }: DocumentTableProps) {
  const { canEdit } = useJuriva()
  const { open } = useFrame()
  const { date } = useNotation()
  // Until the query has data the list of ids is empty, because the hook must run on every render
  // all the same.
  const versionOf = useDocumentVersions(query.data?.map(idOf) ?? [])
  // The columns are rebuilt only when a lookup or the date format changes. A caller should keep
  // matterOf stable, for example with useCallback, or the memo is lost on each render.
  const columns = useMemo(
    (): Column<LegalDocument>[] => [
      {
        id: 'title',
        header: 'Document',
        minWidth: 260,
        sort: ({ title }) => title,
        // Where the page count is null or undefined, the row says one page.
        cell: ({ id, title, document_type, pages }) => {
          const { icon: Icon } = documentTypeOf(document_type)
          return (
            <span className="flex items-center gap-2.5">
              <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
              <span className="truncate font-medium">{title}</span>
              <span className="shrink-0 text-muted-foreground text-xs">
                v{versionOf(id)} · {plural(pages ?? 1, 'page')}
              </span>
            </span>
          )
        },
      },
      {
        id: 'document_type',
        header: 'Kind',
        width: 110,
        spare: 2,
        sort: ({ document_type }) => document_type,
        cell: ({ document_type }) => documentTypeOf(document_type).label,
      },
      ...(matterOf
        ? [
            {
              id: 'matter',
              header: 'Matter',
              width: 220,
              spare: 1,
              cell: ({ matter_id }: LegalDocument) => matterOf(matter_id),
            },
          ]
        : []),
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: ({ status }) => status,
        cell: ({ status }) => {
          const { label, tone } = lookOf(documentStatuses, status)
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
      },
      {
        id: 'updated_at',
        header: 'Changed',
        width: 110,
        align: 'right',
        sort: ({ updated_at }) => updated_at,
        cell: ({ updated_at }) => date(updated_at),
      },
    ],
    [versionOf, matterOf, date],
  )
  return (
    <DataTable
      {...table}
      label="Documents"
      columns={columns}
      rows={query.data}
      query={query}
      rowId={idOf}
      onOpen={({ id }) => open(`editor/${id}`)}
      rowCommands={canEdit ? (document) => documentCommands(document, open) : undefined}
    />
  )
}
