/*
 * Shows the investors as cards on a board with one column for each fundraising stage, and lets an
 * editor drag them, add to a column or open one. The state supplies the investors already grouped
 * by stage; this code narrows the groups by the search text and hands them to the board. Moves go
 * back to the state, which then supplies the new grouping, so the board's columns are derived and
 * never changed here.
 */
import { UserPlus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { Board } from '#core/views/Board.tsx'
import {
  type FundraiseInvestor,
  fundraiseStages,
  investorTypeLabel,
  type StageId,
} from '#lib/fundraising/records.ts'
import { exactSum } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { useDesk } from '../frame/desk.ts'
import { WarmthDot } from '../parts/marks.tsx'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * Investors without a committed amount are left out before adding, so the sum receives numbers
 * only.
 */
const sumOf = (investors: readonly FundraiseInvestor[]) =>
  exactSum(investors.flatMap(({ committedAmount }) => committedAmount ?? []))

/** Every investor in the column of their stage. Moving a card changes the stage, and nothing else. */
export default function PipelineBoard() {
  const state = useFundraiseState()
  const { investorsByStage, openInvestors, canEdit, moveInvestorToStage } = state
  const { ask } = useDesk()
  const { short, money } = useMoney()
  const [search, setSearch] = useState('')
  const sought = useSettled(search, 150)
  // Goes through the list of stages rather than the groups, which fixes the column order and keeps
  // a column even when no card is left in it. The search looks at name, firm and tags. With no
  // search text the state's own lists are passed on unfiltered.
  const columns = useMemo(
    () =>
      fundraiseStages.map(({ id, label }) => ({
        id,
        name: label,
        isOrdered: false,
        cards: sought
          ? investorsByStage[id].filter(({ name, firm, tags }) =>
              matchesSearch(sought, [name, firm, ...tags]),
            )
          : investorsByStage[id],
      })),
    [investorsByStage, sought],
  )

  // Stands after the hooks, which have to run on each render. It asks for the count in the state
  // and not for the filtered columns, so a search without a match still leaves the board in place.
  if (state.investorCount === 0) {
    return (
      <EmptyState
        icon={UserPlus}
        title="No investors yet"
        description="Each stands here in the column of their stage, from the first name to the wire."
        actionLabel={canEdit ? 'Add investor' : undefined}
        onAction={() => ask({ kind: 'investor' })}
        className="m-auto"
      />
    )
  }
  return (
    <div className="flex h-full min-h-0 flex-col gap-4">
      <Toolbar>
        <SearchField label="Search investors" value={search} onValueChange={setSearch} />
        <p className="text-muted-foreground">
          {counted(openInvestors.length, 'investor')} · {fundraiseStages.length} stages
        </p>
      </Toolbar>
      <Board
        label="Pipeline"
        className="max-h-none min-h-0 flex-1"
        columnWidth={250}
        columns={columns}
        cardId={({ id }) => id}
        cardName={({ name }) => name}
        renderName={({ id, name }) => (
          <span className="flex min-w-0 items-center gap-1.5">
            <span
              aria-hidden
              className="size-2 shrink-0 rounded-full"
              style={{ background: fundraiseStages.find((stage) => stage.id === id)?.color }}
            />
            <span className="truncate">{name}</span>
          </span>
        )}
        renderTools={({ cards }) => {
          // Adds up the cards handed in for this column, so the figure isn't tied to the whole
          // round. At 0 nothing is drawn; otherwise the short form shows and the full amount is in
          // the tooltip.
          const sum = sumOf(cards)
          return (
            sum > 0 && (
              <span title={money(sum)} className="text-success text-xs tabular-nums">
                {short(sum)}
              </span>
            )
          )
        }}
        renderCard={renderCard}
        emptyText="Drop here"
        onOpen={({ id }) => state.setSelectedInvestorId(id)}
        onMoveCard={
          canEdit
            ? (investor, stage) => {
                // A card dropped back into its own column changes nothing and causes no write. The
                // cast holds because the column ids are taken from `fundraiseStages`.
                if (investor.stage !== stage) moveInvestorToStage(investor.id, stage as StageId)
              }
            : undefined
        }
        onAdd={canEdit ? (stage) => ask({ kind: 'investor', stage }) : undefined}
      />
    </div>
  )
}

/**
 * Defined outside the board, so it stays the same function from render to render. It returns a
 * component instead of the markup itself because the card calls hooks, which need a component of
 * their own.
 */
const renderCard = (investor: FundraiseInvestor) => <InvestorCard investor={investor} />

/**
 * The card leaves out what is absent or says little. A thesis fit shows from 75 up, so 74 stays
 * hidden and a missing score counts as 0. A commitment of 0 is hidden like a missing one; the
 * `Boolean` matters there, as React would print a bare 0.
 */
function InvestorCard({ investor }: { investor: FundraiseInvestor }) {
  const {
    name,
    firm,
    warmth,
    type,
    thesisFitScore = 0,
    committedAmount,
    lastContactDate,
  } = investor
  const { short } = useMoney()
  const { shortDay } = useNotation()
  return (
    <div className="flex flex-col gap-1.5 px-2.5 py-2">
      <p className="flex items-center gap-2">
        <span className="min-w-0 flex-1 truncate font-medium">{name}</span>
        <WarmthDot warmth={warmth} />
      </p>
      {firm && <p className="-mt-1 truncate text-muted-foreground text-xs">{firm}</p>}
      <p className="flex flex-wrap gap-x-2 gap-y-0.5 text-xs tabular-nums">
        <span className="text-muted-foreground">{investorTypeLabel(type)}</span>
        {thesisFitScore >= 75 && (
          <span title="How well we fit their thesis" className="text-success">
            {thesisFitScore}%
          </span>
        )}
        {Boolean(committedAmount) && (
          <span title="Committed" className="font-medium text-success">
            {short(committedAmount ?? 0)}
          </span>
        )}
      </p>
      {lastContactDate && (
        <p className="text-muted-foreground text-xs">Last contact: {shortDay(lastContactDate)}</p>
      )}
    </div>
  )
}
