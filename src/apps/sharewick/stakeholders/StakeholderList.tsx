import { ArrowLeftRight, Download, Layers, Pencil, Plus, Tag, Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type HolderSegment, holderSegments } from '#lib/equity/holders.ts'
import { shareholdersCsv } from '#lib/equity/tableExports.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { parseProfileBlock } from '../frame/notes/stakeholderProfile.ts'
import { TransferDialog } from '../history/TransferDialog.tsx'
import { HolderTypeBadge } from '../parts/HolderTypeBadge.tsx'
import { RecordName } from '../parts/RecordName.tsx'
import { archiveCommand, deleteCommand } from '../parts/recordCommands.ts'
import { useFigures } from '../parts/useFigures.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { type Shareholder, useShareholders } from '../records/shareholders.ts'
import { BulkChangeDialog, type BulkField } from './BulkChangeDialog.tsx'
import { StakeholderDialog } from './StakeholderDialog.tsx'

type Filter = HolderSegment | 'all' | 'archived'

const filters: { value: Filter; label: string }[] = [
  { value: 'all', label: 'Everyone' },
  { value: 'shareholders', label: 'Shareholders' },
  { value: 'founders', label: 'Founders' },
  { value: 'investors', label: 'Investors' },
  { value: 'employees', label: 'Employees' },
  { value: 'advisors', label: 'Advisors' },
  { value: 'board', label: 'Board' },
  { value: 'entities', label: 'Organisations' },
  { value: 'archived', label: 'Archived' },
]

function matches(holder: Shareholder, filter: Filter): boolean {
  if (filter === 'archived') return Boolean(holder.archived_at)
  if (holder.archived_at) return false
  if (filter === 'all') return true
  return holderSegments(holder, parseProfileBlock(holder.notes).profile ?? undefined).has(filter)
}

export default function StakeholderList() {
  const { companyId, canEdit, format } = useEquity()
  const { formatPercent } = useFigures()
  const { shareholders, query, archiveShareholder, restoreShareholder, deleteShareholder } =
    useShareholders(companyId)
  const { shareClasses } = useShareClasses(companyId)
  const [filter, setFilter] = useState<Filter>('all')
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<Shareholder | 'new'>()
  const [seller, setSeller] = useState<Shareholder>()
  const [bulk, setBulk] = useState<{ field: BulkField; shareholders: Shareholder[] }>()

  const issued = useMemo(
    () => shareholders.reduce((sum, holder) => (holder.archived_at ? sum : sum + holder.shares), 0),
    [shareholders],
  )
  const ownershipOf = (holder: Pick<Shareholder, 'shares'>) =>
    issued > 0 ? (holder.shares / issued) * 100 : 0

  const listed = useMemo(
    () =>
      query.data?.filter(
        (holder) => matches(holder, filter) && matchesSearch(search, [holder.name, holder.email]),
      ),
    [query.data, filter, search],
  )

  const exportRows = (rows: readonly Shareholder[]) => {
    if (rows.length === 0) return
    const csv = shareholdersCsv(rows, shareClasses, (holder) => ownershipOf(holder as Shareholder))
    saveTextFile(`shareholders-${new Date().toISOString().slice(0, 10)}.csv`, csv)
    toast.success(`Exported ${plural(rows.length, 'stakeholder')}`)
  }

  const add: Command = {
    id: 'shareholder.add',
    label: 'Add stakeholder',
    icon: Plus,
    available: canEdit,
    run: () => setEdited('new'),
  }
  const exportAll: Command = {
    id: 'shareholder.export',
    label: 'Export stakeholders',
    icon: Download,
    available: Boolean(listed?.length),
    run: () => exportRows(listed ?? []),
  }
  useCommands([add, exportAll])

  const classNames = useMemo(
    () => new Map(shareClasses.map(({ id, name }) => [id, name])),
    [shareClasses],
  )
  const money = (amount: number | null) => (amount ? format.formatCurrency(amount) : '')
  const columns: Column<Shareholder>[] = [
    {
      id: 'name',
      header: 'Name',
      sort: (holder) => holder.name,
      cell: RecordName,
    },
    {
      id: 'type',
      header: 'Type',
      width: 96,
      sort: (holder) => holder.type,
      cell: (holder) =>
        holder.archived_at ? (
          <Badge tone="outline">Archived</Badge>
        ) : (
          <HolderTypeBadge type={holder.type} />
        ),
    },
    {
      id: 'class',
      header: 'Share class',
      width: 150,
      sort: (holder) => classNames.get(holder.share_class_id ?? ''),
      cell: (holder) => classNames.get(holder.share_class_id ?? ''),
    },
    {
      id: 'shares',
      header: 'Shares',
      align: 'right',
      width: 120,
      sort: (holder) => holder.shares,
      cell: (holder) => format.formatNumber(holder.shares),
      total: (rows) => format.formatNumber(rows.reduce((sum, holder) => sum + holder.shares, 0)),
    },
    {
      id: 'ownership',
      header: 'Ownership',
      align: 'right',
      width: 110,
      sort: (holder) => holder.shares,
      cell: (holder) => (holder.archived_at ? '' : formatPercent(ownershipOf(holder))),
    },
    {
      id: 'invested',
      header: 'Invested',
      align: 'right',
      width: 140,
      sort: (holder) => holder.invested_amount,
      cell: (holder) => money(holder.invested_amount),
      total: (rows) => money(rows.reduce((sum, holder) => sum + (holder.invested_amount ?? 0), 0)),
    },
    {
      id: 'email',
      header: 'E-mail',
      sort: (holder) => holder.email,
      cell: (holder) => holder.email,
    },
  ]

  const commandsOf = (holder: Shareholder): Command[] => [
    {
      id: `shareholder.edit.${holder.id}`,
      label: 'Edit',
      icon: Pencil,
      available: canEdit && !holder.archived_at,
      run: () => setEdited(holder),
    },
    {
      id: `shareholder.transfer.${holder.id}`,
      label: 'Transfer shares',
      icon: ArrowLeftRight,
      available: canEdit && !holder.archived_at && holder.shares > 0,
      run: () => setSeller(holder),
    },
    archiveCommand({
      kind: 'shareholder',
      record: holder,
      available: canEdit,
      archive: archiveShareholder,
      restore: restoreShareholder,
    }),
    deleteCommand({
      id: `shareholder.delete.${holder.id}`,
      available: canEdit,
      title: `Delete ${holder.name}?`,
      description: 'Their shares leave the cap table. To keep the history, archive them instead.',
      remove: () => deleteShareholder(holder.id),
    }),
  ]

  const bulkChangesOf = (rows: Shareholder[]): Command[] => [
    {
      id: 'shareholder.bulk.class',
      label: 'Set share class',
      icon: Layers,
      run: () => setBulk({ field: 'share_class_id', shareholders: rows }),
    },
    {
      id: 'shareholder.bulk.type',
      label: 'Set type',
      icon: Tag,
      run: () => setBulk({ field: 'type', shareholders: rows }),
    },
  ]
  const commandsOfSelection = (rows: Shareholder[]): Command[] => [
    ...(canEdit ? bulkChangesOf(rows) : []),
    {
      id: 'shareholder.bulk.export',
      label: 'Export',
      icon: Download,
      run: () => exportRows(rows),
    },
  ]

  const isFiltered = filter !== 'all' || search.trim() !== ''
  return (
    <>
      <Toolbar>
        <SearchField label="Search stakeholders" value={search} onValueChange={setSearch} />
        <Select
          options={filters}
          value={filter}
          onValueChange={setFilter}
          className="w-40"
          aria-label="Show"
        />
        <CommandButton command={exportAll} variant="ghost" size="sm" className="ml-auto" />
        {canEdit && <CommandButton command={add} size="sm" variant="default" />}
      </Toolbar>
      <DataTable
        label="Stakeholders"
        columns={columns}
        rows={listed}
        query={query}
        fill
        rowId={(holder) => holder.id}
        defaultSort={{ column: 'shares', direction: 'desc' }}
        onOpen={(holder) => canEdit && !holder.archived_at && setEdited(holder)}
        rowCommands={canEdit ? commandsOf : undefined}
        selectionCommands={commandsOfSelection}
        empty={
          isFiltered ? (
            <EmptyState
              icon={Users}
              title="Nobody fits"
              description="Try another name or show everyone."
            />
          ) : (
            <EmptyState
              icon={Users}
              title="No stakeholders yet"
              description="Everyone who holds shares in the company, with their class and what they invested."
              {...(canEdit && { actionLabel: 'Add stakeholder', onAction: () => setEdited('new') })}
            />
          )
        }
      />
      {edited && (
        <StakeholderDialog
          holder={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {seller && <TransferDialog sellerId={seller.id} onClose={() => setSeller(undefined)} />}
      {bulk && (
        <BulkChangeDialog
          {...bulk}
          shareClasses={shareClasses}
          onClose={() => setBulk(undefined)}
        />
      )}
    </>
  )
}
