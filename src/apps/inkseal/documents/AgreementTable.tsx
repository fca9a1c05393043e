import { Flag } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { TagChip } from '#core/tags/TagChip.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { dayOf } from '#lib/day.ts'
import type { ListedAgreement } from '../records/agreements.ts'
import { isOverdue } from '../records/documents.ts'
import { documentStatusLook } from '../records/looks.ts'
import { useTagColors } from '../tags/tagLooks.ts'
import { agreementCommands } from './agreementCommands.ts'

interface AgreementTableProps {
  query: QueryState<ListedAgreement[]>
  empty: ReactNode
  onOpen: (id: string) => void
  onMove: (agreements: ListedAgreement[]) => void
  onTag: (agreements: ListedAgreement[]) => void
  onEditFields: (ids: string[]) => void
}

const rowId = ({ id }: ListedAgreement) => id
const shownDay = (time: string | null) => (time ? writeDay(dayOf(new Date(time))) : '')

/** Agreements with whom each of them waits for. */
export function AgreementTable({ query, empty, onOpen, ...steps }: AgreementTableProps) {
  const colorOf = useTagColors()
  const columns = useMemo<Column<ListedAgreement>[]>(() => {
    const now = new Date().toISOString()
    return [
      {
        id: 'title',
        header: 'Agreement',
        sort: ({ title }) => title,
        cell: ({ title, priority }) => (
          <>
            {priority === 'high' && (
              <Flag
                role="img"
                aria-label="High priority"
                className="mr-1.5 inline size-3.5 text-warning"
              />
            )}
            <span className="font-medium">{title}</span>
          </>
        ),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: ({ status }) => documentStatusLook(status).label,
        cell: (agreement) => {
          const { tone, label } = documentStatusLook(agreement.status)
          return isOverdue(agreement, now) ? (
            <StatusBadge tone="destructive">Overdue</StatusBadge>
          ) : (
            <StatusBadge tone={tone}>{label}</StatusBadge>
          )
        },
      },
      {
        id: 'waits',
        header: 'Waits for',
        width: 150,
        sort: ({ waits_for }) => waits_for[0],
        cell: ({ waits_for: [first, ...others] }) => (
          <span title={[first, ...others].join(', ')}>
            {first}
            {others.length > 0 && <span className="text-muted-foreground"> +{others.length}</span>}
          </span>
        ),
      },
      {
        id: 'signed',
        header: 'Signed',
        width: 84,
        align: 'right',
        sort: ({ signer_count, done_count }) => (signer_count ? done_count / signer_count : -1),
        cell: ({ signer_count, done_count }) =>
          signer_count > 0 && `${done_count} of ${signer_count}`,
      },
      {
        id: 'expires',
        header: 'Expires',
        width: 108,
        sort: ({ expires_at }) => expires_at,
        cell: ({ expires_at }) => shownDay(expires_at),
      },
      {
        id: 'tags',
        header: 'Tags',
        width: 130,
        sort: ({ tags }) => tags.join(),
        cell: ({ tags: [first, ...others] }) =>
          first && (
            <span className="flex items-center gap-1" title={[first, ...others].join(', ')}>
              <TagChip name={first} color={colorOf(first)} />
              {others.length > 0 && (
                <span className="text-muted-foreground text-xs">+{others.length}</span>
              )}
            </span>
          ),
      },
      {
        id: 'created',
        header: 'Created',
        width: 112,
        hidden: true,
        sort: ({ created_at }) => created_at,
        cell: ({ created_at }) => shownDay(created_at),
      },
      {
        id: 'changed',
        header: 'Changed',
        width: 112,
        hidden: true,
        sort: ({ updated_at }) => updated_at,
        cell: ({ updated_at }) => shownDay(updated_at),
      },
      {
        id: 'file',
        header: 'File',
        width: 180,
        hidden: true,
        sort: ({ file_name }) => file_name,
        cell: ({ file_name }) => file_name,
      },
    ]
  }, [colorOf])

  return (
    <DataTable
      fill
      label="Agreements"
      columns={columns}
      rows={query.data}
      rowId={rowId}
      query={query}
      empty={empty}
      onOpen={({ id }) => onOpen(id)}
      rowCommands={(row) => agreementCommands([row], steps)}
      selectionCommands={(rows) => agreementCommands(rows, steps)}
    />
  )
}
