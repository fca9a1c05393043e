import { Layers, Pencil, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { percentOfWhole, sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { ModuleSectionHeader } from '../parts/ModuleSectionHeader.tsx'
import { RecordName } from '../parts/RecordName.tsx'
import { archiveCommand } from '../parts/recordCommands.ts'
import { useColumns } from '../parts/useColumns.ts'
import { useFigures } from '../parts/useFigures.ts'
import { type ShareClass, useShareClasses } from '../records/shareClasses.ts'
import { type ClassType, classTypes, preferenceText, protectionText } from './classWords.ts'
import { DeleteShareClassDialog } from './DeleteShareClassDialog.tsx'
import { ShareClassDialog } from './ShareClassDialog.tsx'

/** The kinds of shares with their terms; a class opens in the terms editor. */
export function ShareClasses() {
  const { companyId, canEdit, format } = useEquity()
  const { formatPercent } = useFigures()
  const { count, price } = useColumns()
  const { shareClasses, query, archiveShareClass, restoreShareClass } = useShareClasses(companyId)
  const [edited, setEdited] = useState<ShareClass | 'new'>()
  const [deleted, setDeleted] = useState<ShareClass>()

  const add: Command = {
    id: 'shareclass.add',
    label: 'Add share class',
    icon: Plus,
    group: 'Cap table',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const columns = useMemo<Column<ShareClass>[]>(() => {
    const issued = sum(shareClasses.map((shareClass) => shareClass.issued_shares))
    return [
      {
        id: 'name',
        header: 'Class',
        width: 190,
        sort: ({ name }) => name,
        cell: RecordName,
        total: () => 'Total',
      },
      {
        id: 'type',
        header: 'Type',
        width: 90,
        sort: ({ class_type: type }) => type,
        cell: ({ class_type: type, archived_at: archived }) =>
          archived ? (
            <Badge tone="outline">Archived</Badge>
          ) : (
            (classTypes[type as ClassType] ?? type)
          ),
      },
      count('issued', 'Issued', 100, (shareClass) => shareClass.issued_shares, { summed: true }),
      {
        id: 'authorized',
        header: 'Of authorized',
        width: 150,
        sort: (shareClass) => shareClass.authorized_shares,
        cell: ({ issued_shares: out, authorized_shares: most }) => (
          <span className="flex items-center gap-2">
            <Bar
              fraction={out / most}
              color={out > most ? 'var(--destructive)' : undefined}
              className="w-14"
            />
            <span className={cn('tabular-nums', out > most && 'text-destructive')}>
              {format.formatNumber(most)}
            </span>
          </span>
        ),
      },
      {
        id: 'ownership',
        header: 'Ownership',
        align: 'right',
        width: 100,
        cell: ({ issued_shares: shares }) =>
          shares > 0 ? formatPercent(percentOfWhole(shares, issued)) : '—',
      },
      price('price', 'Issue price', 115, (shareClass) => shareClass.original_issue_price, {
        blank: '—',
      }),
      { id: 'preference', header: 'Preference', width: 170, cell: preferenceText },
      {
        id: 'protection',
        header: 'Anti-dilution',
        width: 110,
        cell: ({ anti_dilution: stored }) => protectionText(stored),
      },
      count('votes', 'Votes', 80, (shareClass) => shareClass.votes_per_share, { hidden: true }),
    ]
  }, [shareClasses, count, price, format, formatPercent])

  const commandsOf = (shareClass: ShareClass): Command[] => [
    {
      id: `shareclass.edit.${shareClass.id}`,
      label: 'Edit terms',
      icon: Pencil,
      available: canEdit,
      run: () => setEdited(shareClass),
    },
    archiveCommand({
      kind: 'shareclass',
      record: shareClass,
      noun: 'class',
      available: canEdit,
      archive: archiveShareClass,
      restore: restoreShareClass,
    }),
    {
      id: `shareclass.delete.${shareClass.id}`,
      label: 'Delete class',
      icon: Trash2,
      destructive: true,
      available: canEdit,
      run: () => setDeleted(shareClass),
    },
  ]

  return (
    <>
      <ModuleSectionHeader
        moduleKey="share_classes"
        count={query.data?.length}
        actions={canEdit && <CommandButton command={add} size="sm" variant="default" />}
      />
      <DataTable
        label="Share classes"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        onOpen={(shareClass) => canEdit && setEdited(shareClass)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={Layers}
            title="No share classes yet"
            description="Common shares first; preferred classes come with priced rounds."
            {...(canEdit && { actionLabel: 'Add share class', onAction: () => setEdited('new') })}
          />
        }
      />
      {edited && (
        <ShareClassDialog
          shareClass={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {deleted && (
        <DeleteShareClassDialog shareClass={deleted} onClose={() => setDeleted(undefined)} />
      )}
    </>
  )
}
