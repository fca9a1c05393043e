/*
 * Shows the fund's deals, whatever their outcome, as a table that can be searched, filtered,
 * compared, moved, exported and deleted. Search text, outcome and stage narrow the deals to one
 * memoised list, which feeds both the table and the toolbar's export. Commands on selected rows
 * either act at once, as export and delete do, or put the selection into state, which mounts a
 * dialog until its onClose clears that state again. The deals and the calls that change them come
 * from the shared deal flow state, so no copy of the full list is kept here.
 */
import { Columns3, Download, Handshake, SearchX, SquareKanban, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { exactSum } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { AiScoreBadge } from '../ai/AiScoreBadge.tsx'
import { exportDealsCsv } from '../files/exportDealsCsv.ts'
import { useDesk } from '../frame/desk.ts'
import { CommitteeTag, OutcomeTag, SectorTag, StageTag } from '../parts/marks.tsx'
import { Millions, useMillions } from '../parts/money.tsx'
import { dealOutcomes, labelled } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundDeal, FundStage } from '../records/records.ts'
import { daysInStageClass, probabilityColor } from './bands.ts'
import { CompareDeals } from './CompareDeals.tsx'
import { MoveDealsDialog } from './MoveDealsDialog.tsx'

/**
 * The empty value means no restriction, since the filter in DealsList skips its outcome test when
 * the string is empty.
 */
const outcomes = [
  { value: '', label: 'All deals' },
  ...labelled(dealOutcomes).map(({ value, label }) => ({ value, label })),
]

/**
 * Needs the stages because a deal carries only its stage's id. In each column `cell` draws the
 * content while `sort` gives the plain value to order by, so a column drawn as a tag or a bar is
 * still ordered by what lies beneath it.
 */
const columnsWith = (stages: readonly FundStage[]): Column<FundDeal>[] => {
  // Maps each stage id to its position once, so that sorting needn't search the stages again for
  // every deal.
  const order = new Map(stages.map((stage) => [stage.id, stage.order]))
  return [
    { id: 'title', header: 'Deal', cell: ({ title }) => title, sort: ({ title }) => title },
    {
      id: 'company',
      header: 'Company',
      cell: ({ companyName }) => companyName,
      sort: ({ companyName }) => companyName,
    },
    {
      id: 'round',
      header: 'Round',
      width: 90,
      cell: ({ roundType }) => <span className="text-primary text-xs">{roundType}</span>,
      sort: ({ roundType }) => roundType,
      spare: 3,
    },
    {
      id: 'check',
      header: 'Check',
      width: 80,
      align: 'right',
      cell: ({ checkSize }) => <Millions amount={checkSize} className="font-semibold" />,
      sort: ({ checkSize }) => checkSize,
    },
    {
      id: 'valuation',
      header: 'Valuation',
      width: 90,
      align: 'right',
      cell: ({ valuation }) => <Millions amount={valuation} places={0} />,
      sort: ({ valuation }) => valuation,
      spare: 4,
    },
    {
      id: 'stage',
      header: 'Stage',
      width: 150,
      cell: ({ stageId }) => <StageTag stageId={stageId} />,
      // Orders by the stage's place in the pipeline, not by its id or name: a stage with order 1
      // comes before one with order 2, whatever they are called. A stage id that isn't in the list
      // gives undefined.
      sort: ({ stageId }) => order.get(stageId),
    },
    {
      id: 'sector',
      header: 'Sector',
      width: 110,
      cell: ({ sector }) => <SectorTag sector={sector} />,
      sort: ({ sector }) => sector,
      spare: 2,
    },
    {
      id: 'probability',
      header: 'Probability',
      width: 110,
      // The bar takes a fraction and the record holds a percentage, so 65 fills 0.65 of the bar,
      // in the top colour of probabilityColor, and is written as 65%.
      cell: ({ probability }) => (
        <span className="flex items-center gap-2 tabular-nums">
          <Bar
            fraction={probability / 100}
            color={probabilityColor(probability)}
            className="w-10 shrink-0"
          />
          {probability}%
        </span>
      ),
      sort: ({ probability }) => probability,
      spare: 5,
    },
    {
      id: 'committee',
      header: 'IC Status',
      width: 100,
      cell: ({ icStatus }) => <CommitteeTag status={icStatus} />,
      sort: ({ icStatus }) => icStatus,
      spare: 6,
    },
    {
      id: 'score',
      header: 'AI Score',
      width: 80,
      // A deal without a score shows a dash instead of an empty badge.
      cell: ({ aiScore }) => (aiScore ? <AiScoreBadge score={aiScore} /> : '-'),
      sort: ({ aiScore }) => aiScore,
      spare: 1,
    },
    {
      id: 'days',
      header: 'In Stage',
      width: 80,
      align: 'right',
      cell: ({ daysInStage }) => (
        <span className={cn(daysInStageClass(daysInStage))}>{daysInStage}d</span>
      ),
      sort: ({ daysInStage }) => daysInStage,
    },
    {
      id: 'outcome',
      header: 'Outcome',
      width: 105,
      // Passes on the whole deal, as the tag takes more than the outcome field by which the column
      // is sorted.
      cell: (deal) => <OutcomeTag deal={deal} />,
      sort: ({ outcome }) => outcome,
      spare: 7,
    },
  ]
}

/** All deals of the fund, also those that ended. */
export default function DealsList() {
  const { deals, stages, canEdit, handleDealClick, removeDeals } = useDealFlowState()
  const { ask } = useDesk()
  const { millions } = useMillions()
  const [search, setSearch] = useState('')
  const [outcome, setOutcome] = useState('')
  const [stageId, setStageId] = useState('')
  // Undefined keeps the comparison closed. A list of rows opens it, and the same goes for `moved`
  // with its list of ids.
  const [compared, setCompared] = useState<readonly FundDeal[]>()
  const [moved, setMoved] = useState<readonly string[]>()
  // The field is bound to `search` and the filter to the settled text, so the rows follow the
  // latter and not the field directly.
  const sought = useSettled(search, 150)
  // Typing or filtering leaves this array the same object; only a change of the stages builds the
  // columns anew.
  const columns = useMemo(() => columnsWith(stages), [stages])
  // A deal must pass all three tests, and an empty choice passes everything. With the outcome
  // 'active' and no stage chosen, an active deal goes on to the text search in any stage, while an
  // ended one drops out before its text is looked at. Thesis tags are searched along with title,
  // company and sector.
  const shown = useMemo(
    () =>
      deals.filter(
        (deal) =>
          (!outcome || deal.outcome === outcome) &&
          (!stageId || deal.stageId === stageId) &&
          matchesSearch(sought, [deal.title, deal.companyName, deal.sector, ...deal.thesisTags]),
      ),
    [deals, outcome, stageId, sought],
  )
  // Offered only when the fund has no deals at all. If deals exist but the filters hide them, the
  // table says that none were found, and for those who can't edit the button's label is left out.
  const add = () => ask({ kind: 'deal' })
  return (
    <>
      <Toolbar>
        <SearchField label="Search deals" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Outcome"
          className="w-32"
          value={outcome}
          onValueChange={setOutcome}
          options={outcomes}
        />
        <Select
          aria-label="Stage"
          className="w-44"
          value={stageId}
          onValueChange={setStageId}
          options={[
            { value: '', label: 'Any stage' },
            ...stages.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        <Button
          variant="outline"
          className="ml-auto"
          disabled={shown.length === 0}
          onClick={() => exportDealsCsv(shown, stages)}
        >
          <Download aria-hidden /> Export
        </Button>
      </Toolbar>
      <DataTable
        fill
        label="Deals"
        columns={columns}
        rows={shown}
        rowId={({ id }) => id}
        onOpen={({ id }) => handleDealClick(id)}
        selectionNote={(rows) => millions(exactSum(rows.map(({ checkSize }) => checkSize)))}
        selectionCommands={(rows) => [
          {
            id: 'purselo.compare',
            label: 'Compare',
            icon: Columns3,
            available: rows.length > 1 && rows.length <= 5,
            // Keeps the rows themselves, since the comparison takes deals and not ids. The command
            // is available from two up to five rows.
            run: () => setCompared(rows),
          },
          {
            id: 'purselo.move',
            label: 'Move',
            icon: SquareKanban,
            available: canEdit,
            // Fixes the ids at this moment, so the dialog moves the deals that were selected when
            // it was opened.
            run: () => setMoved(rows.map(({ id }) => id)),
          },
          {
            id: 'purselo.export',
            label: 'Export',
            icon: Download,
            // Writes the selected rows only, whereas the button in the toolbar writes every row
            // that passes the filters.
            run: () => exportDealsCsv(rows, stages),
          },
          {
            id: 'purselo.delete',
            label: 'Delete',
            icon: Trash2,
            shortcut: 'Delete',
            destructive: true,
            available: canEdit,
            run: () => {
              removeDeals(rows.map(({ id }) => id))
            },
          },
        ]}
        empty={
          deals.length > 0 ? (
            <EmptyState icon={SearchX} title="No deals found" />
          ) : (
            <EmptyState
              icon={Handshake}
              title="No deals yet"
              description="Add one after a call, or bring in your spreadsheet under Import & Export."
              actionLabel={canEdit ? 'Add deal' : undefined}
              onAction={add}
            />
          )
        }
      />
      {moved && <MoveDealsDialog ids={moved} onClose={() => setMoved(undefined)} />}
      {compared && <CompareDeals deals={compared} onClose={() => setCompared(undefined)} />}
    </>
  )
}
