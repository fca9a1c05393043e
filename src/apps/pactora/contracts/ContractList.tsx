/*
 * Shows the contracts of a workspace as a table or as cards, and starts whatever can be done with
 * them. The stored look (filters, sort, archive, layout) and the search text become one wish,
 * which decides both the rows on screen and those that the full export reads. Controls don't touch
 * the rows: they replace a part of the look, and the new wish brings new rows. Commands for one
 * contract, for a selection and for the whole list either act at once, change the address or set
 * the open dialog, which is drawn at the end of the page.
 */
import {
  Archive,
  ArchiveRestore,
  FileDown,
  FileSpreadsheet,
  FileText,
  FileUp,
  GitCompareArrows,
  LayoutGrid,
  List,
  ListChecks,
  Plus,
  SearchX,
  Tags,
  Trash2,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { usePactora } from '../parts/usePactora.ts'
import { batchArchive, batchRestore } from '../records/batchActions.ts'
import { type Contract, contracts } from '../records/contracts.ts'
import { NewContractWizard } from '../wizard/NewContractWizard.tsx'
import { BatchDialog } from './BatchDialog.tsx'
import { CompareDialog } from './CompareDialog.tsx'
import { ContractCard } from './ContractCard.tsx'
import { ContractDialog } from './ContractDialog.tsx'
import { ContractFilterBar } from './ContractFilterBar.tsx'
import { contractColumns } from './contractColumns.tsx'
import { contractCommands, deleteContracts } from './contractCommands.ts'
import { exportContracts, exportCSV } from './exportContracts.ts'
import { ContractImportDialog } from './import/ContractImportDialog.tsx'
import { readListLook, wishFor } from './listWish.ts'

/**
 * One state for these dialogs, so no two of them are open together. Each variant carries what its
 * dialog needs, and checking the dialog name is what gives access to the contract or the chosen
 * ones.
 */
type Open =
  | { dialog: 'import' }
  | { dialog: 'edit'; contract: Contract }
  | { dialog: 'status' | 'tags' | 'compare'; chosen: Contract[] }

/**
 * Stands outside the component, so that the table gets the same function at every render.
 */
const idOf = ({ id }: Contract) => id

export function ContractList({ isAdding }: { isAdding: boolean }) {
  const { workspaceId, canEdit } = usePactora()
  const { open: openPlace, isNarrow } = useFrame()
  const write = useNotation()
  // readListLook turns whatever was stored into a complete look, so the code below needs no
  // defaults except for the layout.
  const [look, setLook] = useStoredValue('pactora-list', readListLook)
  // The width decides only as long as look.layout is undefined. The fallback isn't written back:
  // changing a filter spreads look with its undefined layout, and the list still follows the width
  // afterwards.
  const layout = look.layout ?? (isNarrow ? 'cards' : 'table')
  const [search, setSearch] = useListState('search', '')
  // The field shows search itself, while the query goes by the settled text.
  const settled = useSettled(search)
  // Keeps the same wish object until the look or the settled text changes, so that other renders,
  // such as opening a dialog, don't make a new one.
  const wish = useMemo(() => wishFor(look, settled), [look, settled])
  // readOn also decides whether "Show more" is drawn: without it there is no button.
  const { query, readOn } = contracts.usePages(workspaceId, wish)
  const columns = useMemo(() => contractColumns(write), [write])
  const [open, setOpen] = useState<Open>()
  const close = () => setOpen(undefined)
  // Asks for no more than an id, so that anything with one can be opened.
  const openContract = ({ id }: Pick<Contract, 'id'>) => openPlace(`contracts/${id}`)

  // Kept out of more, because it has a button of its own in the toolbar and is also offered by the
  // empty state.
  const add: Command = {
    id: 'contract.add',
    label: 'New Contract',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit && Boolean(workspaceId),
    // Goes by the address and not by the open state: ContractsView reads "new" from it and passes
    // isAdding, which draws the wizard. Closing the wizard therefore means going back to
    // "contracts".
    run: () => openPlace('contracts/new'),
  }
  const bringIn: Command = {
    id: 'contract.import',
    label: 'Import contracts…',
    icon: FileUp,
    available: canEdit,
    // The dialog needs a workspace too, and is drawn only once there is one.
    run: () => setOpen({ dialog: 'import' }),
  }
  /** Everything that the list would show in the end, and not only what was read so far. */
  const exportAs = (format: 'csv' | 'xlsx'): Command => ({
    id: `contract.export.${format}`,
    label: format === 'csv' ? 'Export as CSV' : 'Export as Excel',
    icon: format === 'csv' ? FileDown : FileSpreadsheet,
    // Reads anew with the wish of the list, so search, filters, archive and sort hold for the file
    // as well. The rows must have arrived before exportContracts can count and write them.
    run: async () => {
      if (workspaceId) await exportContracts(await contracts.readWished(workspaceId, wish), format)
    },
  })
  // The same list goes to useCommands and into the menu, so a command added here turns up in both.
  const more = [bringIn, exportAs('csv'), exportAs('xlsx')]
  useCommands(more)

  // The edit command hands the contract back to this callback, which puts it into the open state;
  // restoring, archiving and deleting need nothing from the list.
  const commandsOf = (contract: Contract) =>
    contractCommands(contract, (edited) => setOpen({ dialog: 'edit', contract: edited }))
  // Made from the rows that are chosen at the moment. The dialogs keep that same array in the open
  // state, so they work on what was chosen when the command ran.
  const selectionCommands = (chosen: Contract[]): Command[] => [
    {
      id: 'contracts.status',
      label: 'Change status',
      icon: ListChecks,
      // Status and tags share BatchDialog; the name of the dialog is passed on as its kind.
      run: () => setOpen({ dialog: 'status', chosen }),
    },
    {
      id: 'contracts.tags',
      label: 'Add tags',
      icon: Tags,
      run: () => setOpen({ dialog: 'tags', chosen }),
    },
    ...(chosen.length === 2
      ? [
          {
            id: 'contracts.compare',
            label: 'Compare',
            icon: GitCompareArrows,
            // Offered for exactly two contracts. CompareDialog takes a left and a right one, and
            // the non-null assertions on chosen[0] and chosen[1] below rest on this condition.
            run: () => setOpen({ dialog: 'compare', chosen }),
          },
        ]
      : []),
    {
      id: 'contracts.export',
      label: 'Export',
      icon: FileDown,
      // Writes ten columns with the stored keys, unlike exportAs, which writes labels and the
      // columns that the import can read back.
      run: () => exportCSV(chosen),
    },
    look.isArchive
      ? {
          id: 'contracts.restore',
          label: 'Restore',
          icon: ArchiveRestore,
          // The wish asks either for archived contracts or for the others, never for both, so one
          // look.isArchive decides for the whole selection.
          run: () => batchRestore(chosen),
        }
      : {
          id: 'contracts.archive',
          label: 'Archive',
          icon: Archive,
          run: () => batchArchive(chosen),
        },
    {
      id: 'contracts.delete',
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      // deleteContracts asks first. Its answer isn't needed here, since the list stays open either
      // way.
      run: () => deleteContracts(chosen),
    },
  ]

  // Counting keys works because filters without a choice have no key. The text counts as it is
  // typed, before it has settled.
  const isNarrowed = Boolean(search || Object.keys(look.filters).length > 0)
  // The order matters: a search without hits in the archive says "No contracts found", since it
  // doesn't show that the archive is empty. Only an unfiltered list of current contracts invites
  // to create one, and only those who may edit.
  const empty = isNarrowed ? (
    <EmptyState icon={SearchX} title="No contracts found" />
  ) : look.isArchive ? (
    <EmptyState icon={Archive} title="No archived contracts" />
  ) : canEdit ? (
    <EmptyState
      icon={FileText}
      title="No contracts yet"
      description="Create your first contract to start managing your contract lifecycle."
      command={add}
      secondaryAction={{ label: 'Import a spreadsheet', onClick: bringIn.run }}
    />
  ) : (
    <EmptyState
      icon={FileText}
      title="No contracts yet"
      description="What you are asked to approve will stand here."
    />
  )

  // Every control spreads the look and replaces a single part, so the others survive. The sort can
  // be changed only in the table, but it is part of the wish and so orders the cards too. Without
  // canEdit, cards get no commands, and the table gets neither row nor selection commands.
  return (
    <Page>
      <Toolbar>
        <SearchField label="Search contracts" value={search} onValueChange={setSearch} />
        <ContractFilterBar
          filters={look.filters}
          onFilterChange={(filters) => setLook({ ...look, filters })}
          onClear={() => setLook({ ...look, filters: {} })}
        />
        <div className="ml-auto flex flex-wrap items-center gap-2">
          <Switch
            label="Archived"
            checked={look.isArchive}
            onCheckedChange={(isArchive) => setLook({ ...look, isArchive })}
          />
          <SegmentedControl
            label="Layout"
            value={layout}
            onValueChange={(chosen) => setLook({ ...look, layout: chosen })}
            options={[
              { value: 'table', name: 'Table', label: <List aria-hidden /> },
              { value: 'cards', name: 'Cards', label: <LayoutGrid aria-hidden /> },
            ]}
          />
          <DropdownMenu
            align="end"
            trigger={
              <IconButton icon={FileSpreadsheet} label="Import and export" variant="outline" />
            }
          >
            {more.map((command) => (
              <CommandItem key={command.id} command={command} />
            ))}
          </DropdownMenu>
          {canEdit && <CommandButton command={add} variant="default" />}
        </div>
      </Toolbar>
      {layout === 'cards' ? (
        <QueryView query={query} empty={empty} failure="Contracts could not be loaded.">
          {(rows) => (
            <ul className="grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
              {rows.map((contract) => (
                <li key={contract.id}>
                  <ContractCard
                    contract={contract}
                    onOpen={openContract}
                    commands={canEdit ? commandsOf(contract) : []}
                  />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      ) : (
        <DataTable
          label="Contracts"
          columns={columns}
          rows={query.data}
          query={query}
          rowId={idOf}
          fill
          order={{ sort: look.sort, onSort: (sort) => setLook({ ...look, sort }) }}
          onOpen={openContract}
          rowCommands={canEdit ? commandsOf : undefined}
          selectionCommands={canEdit ? selectionCommands : undefined}
          empty={empty}
        />
      )}
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show more
        </Button>
      )}
      {isAdding && canEdit && workspaceId && (
        <NewContractWizard
          workspaceId={workspaceId}
          onClose={() => openPlace('contracts')}
          onCreated={(id) => openPlace(`contracts/${id}/text`)}
        />
      )}
      {open?.dialog === 'import' && workspaceId && (
        <ContractImportDialog workspaceId={workspaceId} onClose={close} />
      )}
      {open?.dialog === 'edit' && <ContractDialog contract={open.contract} onClose={close} />}
      {(open?.dialog === 'status' || open?.dialog === 'tags') && (
        <BatchDialog kind={open.dialog} chosen={open.chosen} onClose={close} />
      )}
      {open?.dialog === 'compare' && (
        <CompareDialog left={open.chosen[0]!} right={open.chosen[1]!} onClose={close} />
      )}
    </Page>
  )
}
