import {
  ArrowLeftRight,
  ClipboardPaste,
  Download,
  FileUp,
  Import,
  Layers,
  Link2,
  Pencil,
  Plus,
  Tag,
  Trash2,
  Users,
} from 'lucide-react'
import { Suspense, useMemo, useState } from 'react'
import { saveTableFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { utcToday } from '#lib/day.ts'
import { withoutEmptied } from '#lib/equity/holders.ts'
import { shareholdersCsv } from '#lib/equity/tableExports.ts'
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useSoughtText } from '../frame/navigation/useSoughtText.ts'
import { TransferDialog } from '../history/TransferDialog.tsx'
import { archiveCommand } from '../parts/recordCommands.ts'
import { PortalLinkDialog } from '../portals/PortalLinkDialog.tsx'
import { useShareClasses } from '../records/shareClasses.ts'
import { type Shareholder, useShareholders } from '../records/shareholders.ts'
import { countEntriesOf } from '../records/transactions.ts'
import { BulkChangeDialog, type BulkField } from './BulkChangeDialog.tsx'
import { EditStakeholderDialog } from './EditStakeholderDialog.tsx'
import { StakeholderDialog } from './StakeholderDialog.tsx'
import { useStakeholderColumns } from './stakeholderColumns.tsx'
import { fitsFilter, type StakeholderFilter, stakeholderFilters } from './stakeholderFilters.ts'

const imports = {
  files: lazyView(async () => ({
    default: (await import('../intake/people/RosterImportWizard.tsx')).RosterImportWizard,
  })),
  paste: lazyView(async () => ({
    default: (await import('../intake/people/RosterPasteImportDialog.tsx')).RosterPasteImportDialog,
  })),
}

export default function StakeholderList() {
  const { companyId, canEdit, format } = useEquity()
  const { shareholders, query, archiveShareholder, restoreShareholder, deleteShareholder } =
    useShareholders(companyId)
  const { shareClasses } = useShareClasses(companyId)
  const [filter, setFilter] = useState<StakeholderFilter>('all')
  const [search, setSearch] = useSoughtText()
  const [edited, setEdited] = useState<Shareholder | 'new'>()
  const [seller, setSeller] = useState<Shareholder>()
  const [importing, setImporting] = useState<keyof typeof imports>()
  const [invited, setInvited] = useState<Shareholder>()
  const isAdmin = reaches(useWorkspace().currentWorkspace?.role, 'admin')
  const [bulk, setBulk] = useState<{ field: BulkField; shareholders: Shareholder[] }>()

  const issued = useMemo(
    () => sum(shareholders.map((holder) => (holder.archived_at ? 0 : holder.shares))),
    [shareholders],
  )
  const ownershipOf = ({ shares }: { shares: unknown }) => percentOfWhole(toNumber(shares), issued)
  const columns = useStakeholderColumns(ownershipOf)

  const listed = useMemo(
    () =>
      query.data &&
      withoutEmptied(query.data).filter(
        (holder) =>
          fitsFilter(holder, filter) && matchesSearch(search, [holder.name, holder.email]),
      ),
    [query.data, filter, search],
  )

  const exportRows = (rows: readonly Shareholder[]) => {
    if (rows.length === 0) return
    const csv = shareholdersCsv(rows, shareClasses, ownershipOf)
    saveTableFile(`shareholders-${utcToday()}.csv`, csv)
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
  const importFiles: Command = {
    id: 'shareholder.import',
    label: 'Import stakeholders from files',
    icon: FileUp,
    available: canEdit,
    run: () => setImporting('files'),
  }
  const pasteList: Command = {
    id: 'shareholder.paste',
    label: 'Paste a list of stakeholders',
    icon: ClipboardPaste,
    available: canEdit,
    run: () => setImporting('paste'),
  }
  useCommands([add, exportAll, importFiles, pasteList])

  const archiveQuestion = (holder: Shareholder) => ({
    title: `Archive ${holder.name}?`,
    description: `Their ${format.formatNumber(holder.shares)} shares leave the cap table: ${format.formatNumber(issued - holder.shares)} stay issued, and everyone else’s part grows. Restoring them brings the shares back.`,
  })

  const removeHolder = async (holder: Shareholder) => {
    const entries = await countEntriesOf(holder)
    if (entries > 0) {
      if (holder.archived_at) {
        return toast.message(`${holder.name} stands in the ledger, and stays archived.`)
      }
      const { description } = archiveQuestion(holder)
      const agreed = await confirm({
        title: `Archive ${holder.name} instead?`,
        description: `${plural(entries, 'entry', 'entries')} of the ledger would lose who they are about, so nobody deletes a holder who stands there. ${holder.shares > 0 ? description : ''}`,
        confirmLabel: 'Archive',
      })
      return agreed && archiveShareholder(holder.id)
    }
    const agreed = await confirm({
      title: `Delete ${holder.name}?`,
      description: 'Their shares leave the cap table. To keep the history, archive them instead.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    return agreed && deleteShareholder(holder.id)
  }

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
    ...(isAdmin
      ? [
          {
            id: `shareholder.portal.${holder.id}`,
            label: 'Equity portal',
            icon: Link2,
            available: !holder.archived_at,
            run: () => setInvited(holder),
          },
        ]
      : []),
    archiveCommand({
      kind: 'shareholder',
      record: holder,
      available: canEdit,
      archive: archiveShareholder,
      restore: restoreShareholder,
      question: holder.shares > 0 ? archiveQuestion(holder) : undefined,
    }),
    {
      id: `shareholder.delete.${holder.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: canEdit,
      run: () => removeHolder(holder),
    },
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
  const ImportDialog = importing && imports[importing]
  return (
    <>
      <Toolbar>
        <SearchField label="Search stakeholders" value={search} onValueChange={setSearch} />
        <Select
          options={stakeholderFilters}
          value={filter}
          onValueChange={setFilter}
          className="w-40"
          aria-label="Show"
        />
        <CommandButton command={exportAll} size="icon-sm" className="ml-auto" />
        {canEdit && (
          <>
            <DropdownMenu
              align="end"
              trigger={
                <Button variant="outline" size="sm">
                  <Import aria-hidden />
                  Import
                </Button>
              }
            >
              <CommandItem command={importFiles} />
              <CommandItem command={pasteList} />
            </DropdownMenu>
            <CommandButton command={add} size="sm" variant="default" />
          </>
        )}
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
              {...(canEdit && {
                actionLabel: 'Add stakeholder',
                onAction: () => setEdited('new'),
                secondaryAction: {
                  label: 'Import a list',
                  onClick: () => setImporting('files'),
                },
              })}
            />
          )
        }
      />
      {ImportDialog && (
        <Suspense>
          <ImportDialog onClose={() => setImporting(undefined)} />
        </Suspense>
      )}
      {edited === 'new' && (
        <StakeholderDialog companyId={companyId} onClose={() => setEdited(undefined)} />
      )}
      {edited && edited !== 'new' && (
        <EditStakeholderDialog holder={edited} onClose={() => setEdited(undefined)} />
      )}
      {seller && <TransferDialog sellerId={seller.id} onClose={() => setSeller(undefined)} />}
      {invited && (
        <PortalLinkDialog
          person={{ ...invited, shareholderId: invited.id }}
          onClose={() => setInvited(undefined)}
        />
      )}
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
