/*
 * Draws the active deals as cards in one column per stage, with each column's total and the
 * stage's usual probability above them. Deals are narrowed first by outcome, then by the search
 * text, and then grouped by stage. Dropping a card calls moveDeals, and the board follows from the
 * shared state, not from a copy of its own. Adding and closing deals is left to the desk's
 * dialogs, which are opened through `ask`.
 */
import { Handshake, Plus } from 'lucide-react'
import { Suspense, useMemo, useState } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { counted } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { Board } from '#core/views/Board.tsx'
import { exactSum } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { useDesk } from '../frame/desk.ts'
import { useMillions } from '../parts/money.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundDeal } from '../records/records.ts'
import { DealCard } from './DealCard.tsx'

/**
 * The import runs inside a function, so the panel's code is fetched apart from the board. This is
 * why it stands in a Suspense below, where the board stays visible meanwhile.
 */
const PipelineInsightsPanel = lazyView(() => import('../ai/PipelineInsightsPanel.tsx'))

/**
 * Defined outside the component so that the board gets the same function at each render.
 */
const renderCard = (deal: FundDeal) => <DealCard deal={deal} />

/** The open deals by their stages. Those that ended stand in the list of deals. */
export default function PipelineBoard() {
  const { deals, stages, stageOf, canEdit, moveDeals, handleDealClick } = useDealFlowState()
  const { ask, hasInsights } = useDesk()
  const { millions, whole } = useMillions()
  const [search, setSearch] = useState('')
  const sought = useSettled(search, 150)
  // Kept apart from the search, so the count in the toolbar stays at all open deals while the
  // columns show only the matches.
  const open = useMemo(() => deals.filter(({ outcome }) => outcome === 'active'), [deals])
  const columns = useMemo(() => {
    const shown = sought
      ? open.filter(({ title, companyName, sector, thesisTags }) =>
          matchesSearch(sought, [title, companyName, sector, ...thesisTags]),
        )
      : open
    // A deal whose stage isn't in this list goes to the first column instead of vanishing: with
    // stages A and B, a deal still pointing to C stands under A.
    const known = new Set(stages.map(({ id }) => id))
    // A colleague may have deleted a stage a moment ago.
    const byStage = Map.groupBy(shown, ({ stageId }) =>
      known.has(stageId) ? stageId : stages[0]?.id,
    )
    // Goes through the stages and not the groups, which keeps the columns in the stages' order and
    // gives a stage without deals an empty column.
    return stages.map(({ id, name }) => ({
      id,
      name,
      isOrdered: false,
      cards: byStage.get(id) ?? [],
    }))
  }, [open, stages, sought])

  // Stands after the hooks because React needs the same hooks in every render. It tests all deals,
  // not the open ones, so a fund whose deals have all ended still sees its columns.
  if (deals.length === 0) {
    return (
      <EmptyState
        icon={Handshake}
        isSecondOffer
        title="No deals yet"
        description="Each stands here in the column of its stage, from the first call to the signature."
        actionLabel={canEdit ? 'Add deal' : undefined}
        onAction={() => ask({ kind: 'deal' })}
        className="m-auto"
      />
    )
  }
  return (
    <div className="relative flex h-full min-h-0 flex-col gap-4">
      <Toolbar>
        <SearchField label="Search deals" value={search} onValueChange={setSearch} />
        <p className="text-muted-foreground">{counted(open.length, 'open deal')}</p>
      </Toolbar>
      <Board
        label="Pipeline"
        className="max-h-none min-h-0 flex-1"
        columnWidth={290}
        columns={columns}
        cardId={({ id }) => id}
        cardName={({ title }) => title}
        renderName={({ id, name }) => {
          // The glow appends 40 to the colour as its alpha digits, about a quarter opaque: #22c55e
          // becomes #22c55e40. This works only for colours written as six hex digits.
          const color = stageOf(id)?.color
          return (
            <span className="flex min-w-0 items-center gap-1.5">
              <span
                aria-hidden
                className="size-2 shrink-0 rounded-full"
                style={{ background: color, boxShadow: `0 0 8px ${color}40` }}
              />
              <span className="truncate font-medium">{name}</span>
            </span>
          )
        }}
        renderSummary={({ id, cards }) => {
          // Adds up the cards in the column, so during a search the total covers the matches
          // alone. The probability beside it belongs to the stage and doesn't change with the
          // cards.
          const total = exactSum(cards.map(({ checkSize }) => checkSize))
          return (
            <p className="flex justify-between gap-2 tabular-nums">
              <span title={whole(total)}>{millions(total)} total</span>
              <span>{stageOf(id)?.defaultProbability}% prob.</span>
            </p>
          )
        }}
        renderCard={renderCard}
        renderTools={({ id, name }) =>
          canEdit && (
            <IconButton
              icon={Plus}
              size="icon-sm"
              label={`Add deal in ${name}`}
              className="text-muted-foreground"
              onClick={() => ask({ kind: 'deal', stageId: id })}
            />
          )
        }
        renderEmpty={(stageId) => (
          <>
            <p>No deals</p>
            {canEdit && (
              <button
                type="button"
                className="rounded-sm text-primary hover:underline"
                onClick={() => ask({ kind: 'deal', stageId })}
              >
                + Add deal
              </button>
            )}
          </>
        )}
        onOpen={({ id }) => handleDealClick(id)}
        onMoveCard={
          canEdit
            ? ({ id }, stageId) => {
                // The move doesn't wait for the closing dialog. The test below is on the stage's
                // id, so a new name for that stage changes nothing here.
                moveDeals([id], stageId)
                // Whoever closes a deal has mostly invested. Cancelled, it stands there as an open one.
                if (stageId === 'closed') ask({ kind: 'close', id, type: 'invested' })
              }
            : undefined
        }
      />
      {hasInsights && (
        <Suspense>
          <PipelineInsightsPanel />
        </Suspense>
      )}
    </div>
  )
}
