/*
 * Shows the active pipeline's deals as a table with search, filters, grouping, cell editing and
 * commands for one or many rows. Deals pass first through outcome and search, then through the
 * column filters; the result, `shown`, feeds the rows, the totals and the export. Columns, groups
 * and edit cells are memoized descriptions handed to DataTable. Rows stay undefined until the
 * query has data, so loading isn't mistaken for an empty pipeline. Dialogs open from local state,
 * while opening a deal or asking for its outcome goes through the desk.
 */
import {
  CopyPlus,
  Download,
  Handshake,
  Merge,
  MoveRight,
  Pencil,
  SearchX,
  ThumbsDown,
  Trash2,
  Trophy,
  Upload,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTableLook } from '#core/frame/useTableLook.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Column, DataTable, type RowGroups } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, writeDay } from '#core/ui/notation.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { priorityLooks } from '#lib/deals/board.ts'
import { type Deal, type Outcome, sumOf } from '#lib/deals/deal.ts'
import { countDuplicateDealGroups } from '#lib/deals/duplicates.ts'
import { capitalize, matchesSearch } from '#lib/text.ts'
import { dayIn } from '#lib/zone.ts'
import { DuplicateDialog } from '../duplicates/DuplicateDialog.tsx'
import { ExportDialog } from '../export/ExportDialog.tsx'
import { ImportDialog } from '../import/ImportDialog.tsx'
import { ColumnFilterButton } from '../parts/ColumnFilterButton.tsx'
import { useDesk } from '../parts/desk.ts'
import {
  type ColumnFilters,
  type FilteredColumn,
  filterByColumns,
} from '../parts/filterByColumns.ts'
import { Labels } from '../parts/Labels.tsx'
import { MissingRates } from '../parts/MissingRates.tsx'
import { useMoney } from '../parts/money.ts'
import { StageMark } from '../parts/StageMark.tsx'
import { useOwners } from '../parts/useOwners.ts'
import { useCrm } from '../records/crm.ts'
import { BulkChangeDialog } from './BulkChangeDialog.tsx'
import { editCells } from './editCells.tsx'
import { type Grouping, groupings, SavedViews } from './SavedViews.tsx'

const outcomes = [
  { value: 'open' as const, label: 'Open' },
  { value: 'won' as const, label: 'Won' },
  { value: 'lost' as const, label: 'Lost' },
  { value: 'all' as const, label: 'All' },
]

/**
 * Kept outside the component so that it is the same object on every render.
 */
const usualSort = { column: 'value', direction: 'desc' } as const

const outcomeTones = { open: 'neutral', won: 'success', lost: 'destructive' } as const

/**
 * Serves both as the table's row identity and to turn selected rows into ids for deletion.
 */
const rowId = ({ id }: Deal) => id

/** Every deal of the active pipeline, to search, sort and change together. */
export default function DealTable() {
  const {
    userId,
    pipeline,
    pipelineDeals,
    stages,
    query,
    amountOf,
    zone,
    canEdit,
    deleteDeals,
    duplicateDeal,
  } = useCrm()
  const { openDeal, ask } = useDesk()
  // The user's id is part of the key, so people who share a device don't share a table look.
  const look = useTableLook(`dealwright-deal-table-${userId}`, usualSort)
  const money = useMoney()
  const [search, setSearch] = useState('')
  const [outcome, setOutcome] = useState<Outcome | 'all'>('open')
  const [grouping, setGrouping] = useState<Grouping>('none')
  const [isEditing, setEditing] = useState(false)
  // The deals picked for a bulk change. The dialog is mounted only while this is set, so it opens
  // with all its choices blank each time.
  const [changed, setChanged] = useState<Deal[]>()
  // One state for three dialogs, so no two of them can be open together. A list of deals means the
  // export dialog, with exactly those deals; that is why the rendering below tests for an array.
  const [dialog, setDialog] = useState<'duplicates' | 'import' | Deal[]>()
  // Filtering goes by this settled text, while the search field and the saved views use `search`
  // as typed.
  const sought = useSettled(search, 150)
  const nameOf = usePeople(useOwners(pipelineDeals))

  // Not part of a saved view: applying one leaves the column filters as they are.
  const [filters, setFilters] = useState<ColumnFilters>({})
  // Describes what each column filter reads, for the filter button as well as for filterByColumns.
  // Value goes by amountOf, the figure the totals use, and not by the number typed into the deal.
  const filtered = useMemo(
    (): FilteredColumn<Deal>[] => [
      { id: 'title', label: 'Deal', kind: 'text', of: (d) => d.title },
      { id: 'company', label: 'Company', kind: 'text', of: (d) => d.companyName },
      { id: 'value', label: 'Value', kind: 'number', of: amountOf },
      { id: 'probability', label: 'Prob.', kind: 'number', of: (d) => d.probability },
      { id: 'closes', label: 'Closes', kind: 'day', of: (d) => d.expectedCloseDate },
      {
        id: 'stage',
        label: 'Stage',
        kind: 'text',
        // Filters by the stage's name, as people see it; a deal whose stage isn't in the list has
        // none.
        of: (d) => stages.find(({ id }) => id === d.stageId)?.name,
      },
      { id: 'priority', label: 'Priority', kind: 'text', of: (d) => d.priority },
    ],
    [amountOf, stages],
  )
  // The cheap tests on outcome and search run first, so the column filters only see deals that
  // passed them. Search looks at title, company and contact.
  const shown = useMemo(() => {
    const found = pipelineDeals.filter(
      (deal) =>
        (outcome === 'all' || deal.outcome === outcome) &&
        matchesSearch(sought, [deal.title, deal.companyName, deal.contactName]),
    )
    return filterByColumns(found, filtered, filters)
  }, [pipelineDeals, outcome, sought, filtered, filters])
  // Counts over the whole pipeline, not over what is shown, so the button doesn't come and go with
  // the search.
  const duplicates = useMemo(() => countDuplicateDealGroups(pipelineDeals), [pipelineDeals])
  // Each amount counts by its chance: 2,000 at 25% and 1,000 at 50% give 500 + 500 = 1,000. A deal
  // without an amount adds 0. Only shown deals count, so the outcome filter changes this figure
  // too.
  const weighted = shown.reduce(
    (sum, deal) => sum + ((amountOf(deal) ?? 0) * deal.probability) / 100,
    0,
  )

  const columns = useMemo((): Column<Deal>[] => {
    // A map by id, because the stage column looks its stage up for each cell and again for each
    // sort value.
    const byId = new Map(stages.map((stage) => [stage.id, stage]))
    return [
      { id: 'title', header: 'Deal', minWidth: 180, cell: (d) => d.title, sort: (d) => d.title },
      {
        id: 'company',
        header: 'Company',
        minWidth: 110,
        spare: 4,
        cell: (d) => d.companyName,
        sort: (d) => d.companyName,
      },
      {
        id: 'value',
        header: 'Value',
        width: 130,
        align: 'right',
        // Written in the deal's own currency, but sorted by amountOf, so the order matches the
        // totals and not the bare numbers. A deal without an amount sorts as 0.
        cell: (d) => money(d.value, d.currency),
        sort: (d) => amountOf(d) ?? 0,
      },
      {
        id: 'stage',
        header: 'Stage',
        width: 118,
        cell: (d) => <StageMark stage={byId.get(d.stageId)} />,
        // Sorts by the stage's place in the pipeline, not by its name. An unknown stage gets -1,
        // which is below a first stage of order 0.
        sort: (d) => byId.get(d.stageId)?.order ?? -1,
      },
      {
        id: 'probability',
        header: 'Prob.',
        width: 72,
        align: 'right',
        spare: 6,
        cell: (d) => `${d.probability}%`,
        sort: (d) => d.probability,
      },
      {
        id: 'priority',
        header: 'Priority',
        width: 90,
        spare: 2,
        cell: (d) => capitalize(d.priority),
        // Goes by rank, since the names in alphabetical order would say nothing about urgency.
        sort: (d) => priorityLooks[d.priority].rank,
      },
      {
        id: 'status',
        header: 'Status',
        width: 88,
        spare: 1,
        cell: (d) => (
          <StatusBadge tone={outcomeTones[d.outcome]}>{capitalize(d.outcome)}</StatusBadge>
        ),
        // Sorts by the stored word, so ascending order is lost, open, won.
        sort: (d) => d.outcome,
      },
      {
        id: 'labels',
        header: 'Labels',
        width: 130,
        spare: 1,
        cell: (d) => <Labels labels={d.labels} />,
      },
      {
        id: 'closes',
        header: 'Close Date',
        width: 110,
        cell: (d) => d.expectedCloseDate && writeDay(d.expectedCloseDate),
        // A missing date is stored as an empty string; null tells the table that there is no value
        // to sort by.
        sort: (d) => d.expectedCloseDate || null,
      },
      {
        id: 'owner',
        header: 'Owner',
        width: 120,
        spare: 3,
        cell: (d) => (d.ownerId ? nameOf(d.ownerId).name : ''),
        // Sorts by the name shown, not by the id, and a deal without an owner gives null where the
        // cell shows empty text.
        sort: (d) => (d.ownerId ? nameOf(d.ownerId).name : null),
      },
      {
        id: 'contact',
        header: 'Contact',
        width: 130,
        hidden: true,
        cell: (d) => d.contactName,
        sort: (d) => d.contactName,
      },
      {
        id: 'created',
        header: 'Created',
        width: 112,
        hidden: true,
        // The day depends on the zone, so a deal created late in the evening may show the next day
        // elsewhere. Sorting uses the full moment and so keeps the order within one day.
        cell: (d) => writeDay(dayIn(zone, d.createdAt)),
        sort: (d) => d.createdAt,
      },
    ]
  }, [stages, money, amountOf, nameOf, zone])

  // Undefined means a flat table. Otherwise `by` gives the key that puts deals together and
  // `nameOf` the heading, and the two may differ: companies are held together by id but headed by
  // name.
  const groups = useMemo((): RowGroups<Deal> | undefined => {
    if (grouping === 'none') return undefined
    const byId = new Map(stages.map((stage) => [stage.id, stage]))
    // Needs one entry for each grouping other than “none”; a new value in `groupings` has to be
    // added here as well.
    const kinds = {
      company: { by: (d: Deal) => d.companyId, nameOf: (d: Deal) => d.companyName || 'No company' },
      stage: {
        // The order serves as the key, so stages must not share one, or their deals would fall
        // under one heading.
        by: (d: Deal) => byId.get(d.stageId)?.order,
        nameOf: (d: Deal) => byId.get(d.stageId)?.name ?? '—',
      },
      priority: {
        by: (d: Deal) => priorityLooks[d.priority].rank,
        nameOf: (d: Deal) => capitalize(d.priority),
      },
      status: { by: (d: Deal) => d.outcome, nameOf: (d: Deal) => capitalize(d.outcome) },
    }
    // This `nameOf` hides the one that names people, which is why that one isn't among the
    // dependencies.
    const { by, nameOf } = kinds[grouping]
    return {
      by,
      // Any deal of the group can supply the heading, as they share the key; the first is taken.
      // The sum covers the group's shown deals only.
      head: (deals) => (
        <>
          <bdi>{nameOf(deals[0]!)}</bdi>
          <span className="pl-2 font-normal text-muted-foreground text-xs tabular-nums">
            {counted(deals.length, 'deal')} · {money(sumOf(deals, amountOf))}
          </span>
        </>
      ),
    }
  }, [grouping, stages, money, amountOf])

  const edited = useMemo(
    () =>
      columns.map((column) => {
        // Columns without an editor, such as title or labels, pass through unchanged. Those with
        // one keep their sort and get 40 more in width: value goes from 130 to 170. Company has
        // only a minimum width, so its width stays undefined.
        const cell = editCells[column.id]
        // A control needs more room than its text.
        return cell ? { ...column, cell, width: column.width && column.width + 40 } : column
      }),
    [columns],
  )

  return (
    <div className="flex h-full min-h-0 flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search deals, companies, contacts"
          value={search}
          onValueChange={setSearch}
        />
        <SegmentedControl
          label="Status"
          value={outcome}
          onValueChange={setOutcome}
          options={outcomes}
        />
        {query.data !== undefined && (
          <span className="text-muted-foreground text-xs tabular-nums">
            {counted(shown.length, 'deal')} · {money(sumOf(shown, amountOf))} total ·{' '}
            {money(weighted)} weighted <MissingRates />
          </span>
        )}
        <div className="ml-auto flex flex-wrap gap-2">
          <ColumnFilterButton columns={filtered} filters={filters} onChange={setFilters} />
          <Select
            size="sm"
            aria-label="Group by"
            className="w-36"
            value={grouping}
            onValueChange={setGrouping}
            options={[...groupings]}
          />
          <SavedViews
            key={pipeline?.id}
            current={{ search, outcome, grouping }}
            onApply={(view) => {
              // Sets just the three things a view holds; its id and name are ignored here.
              setSearch(view.search)
              setOutcome(view.outcome)
              setGrouping(view.grouping)
            }}
          />
          {canEdit && (
            <Button
              variant="outline"
              size="sm"
              aria-pressed={isEditing}
              onClick={() => setEditing(!isEditing)}
            >
              <Pencil aria-hidden />
              {isEditing ? 'Done' : 'Edit'}
            </Button>
          )}
          {canEdit && duplicates > 0 && (
            <Button variant="outline" size="sm" onClick={() => setDialog('duplicates')}>
              <Merge aria-hidden />
              {counted(duplicates, 'duplicate')}
            </Button>
          )}
          {canEdit && (
            <Button variant="outline" size="sm" onClick={() => setDialog('import')}>
              <Upload aria-hidden />
              Import
            </Button>
          )}
          <CommandButton
            size="sm"
            command={{
              id: 'deals.export',
              label: 'Export',
              icon: Download,
              available: shown.length > 0,
              // Exports what passed the filters, as a copy, since the state holds a list of its
              // own.
              run: () => setDialog([...shown]),
            }}
          />
        </div>
      </div>
      <DataTable
        fill
        label="Deals"
        columns={isEditing ? edited : columns}
        rows={query.data === undefined ? undefined : shown}
        query={query}
        rowId={rowId}
        {...look}
        groups={groups}
        onOpen={({ id }) => openDeal(id)}
        rowCommands={(deal) => [
          {
            id: `deal.won.${deal.id}`,
            label: 'Mark as won',
            icon: Trophy,
            available: canEdit && deal.outcome === 'open',
            // Asks through the desk instead of writing the outcome directly, as does marking as
            // lost. Both are offered only for open deals.
            run: () => ask({ kind: 'outcome', dealId: deal.id, outcome: 'won' }),
          },
          {
            id: `deal.lost.${deal.id}`,
            label: 'Mark as lost',
            icon: ThumbsDown,
            available: canEdit && deal.outcome === 'open',
            run: () => ask({ kind: 'outcome', dealId: deal.id, outcome: 'lost' }),
          },
          {
            id: `deal.duplicate.${deal.id}`,
            label: 'Duplicate',
            icon: CopyPlus,
            available: canEdit,
            // duplicateDeal returns the id of the copy, so it is the copy that opens.
            run: () => openDeal(duplicateDeal(deal)),
          },
          {
            id: `deal.delete.${deal.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            available: canEdit,
            run: () => deleteDeals([deal.id]),
          },
        ]}
        selectionNote={(rows) => money(sumOf(rows, amountOf))}
        selectionCommands={(rows) => [
          {
            id: 'deals.change',
            label: 'Change…',
            icon: MoveRight,
            available: canEdit,
            // Hands over the selected rows themselves, as the dialog needs their labels and
            // outcomes and not just ids.
            run: () => setChanged(rows),
          },
          {
            id: 'deals.exportSelected',
            label: 'Export',
            icon: Download,
            run: () => setDialog(rows),
          },
          {
            id: 'deals.delete',
            label: 'Delete',
            icon: Trash2,
            shortcut: 'Delete',
            destructive: true,
            available: canEdit,
            run: () => deleteDeals(rows.map(rowId)),
          },
        ]}
        empty={
          pipelineDeals.length === 0 ? (
            <EmptyState
              icon={Handshake}
              title="No deals yet"
              description="What is being sold, to whom, and for how much."
              actionLabel={canEdit ? 'New deal' : undefined}
              onAction={() => ask({ kind: 'deal' })}
            />
          ) : (
            <EmptyState icon={SearchX} title="No deals found" description="Try other words." />
          )
        }
      />
      {changed && <BulkChangeDialog deals={changed} onClose={() => setChanged(undefined)} />}
      {dialog === 'duplicates' && (
        <DuplicateDialog kind="deals" onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'import' && <ImportDialog entity="deals" onClose={() => setDialog(undefined)} />}
      {Array.isArray(dialog) && (
        <ExportDialog deals={dialog} first="deals" onClose={() => setDialog(undefined)} />
      )}
    </div>
  )
}
