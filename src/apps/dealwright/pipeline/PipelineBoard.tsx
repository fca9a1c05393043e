/*
 * Shows the active pipeline as columns of stages, either on one board or on one board for each
 * lane. Deals go from `useCrm` through `filterBoardDeals` into `shown`, which feeds the summary,
 * the lanes and the columns; `columnsOf` then splits them by stage and sorts them. Health,
 * engagement, scores and trends come from elsewhere and are joined by deal or stage id while
 * drawing. Filters and column sorts are component state and gone on unmount, whereas lane, card
 * fields and limits come from `useBoardPrefs`.
 */
import { useQuery } from '@tanstack/react-query'
import { Camera, Handshake } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuCheckItem } from '#core/ui/Menu.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { Board, type BoardColumn } from '#core/views/Board.tsx'
import { type Day, localToday } from '#lib/day.ts'
import {
  filterBoardDeals,
  groupings,
  noFilters,
  type StageSort,
  sortStageDeals,
} from '#lib/deals/board.ts'
import { type Activity, type Deal, type Stage, sumOf } from '#lib/deals/deal.ts'
import type { DealEngagement } from '#lib/deals/engagement.ts'
import { computeDealHealth, type DealHealth } from '#lib/deals/health.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { CrmView } from '../parts/CrmView.tsx'
import { useDesk } from '../parts/desk.ts'
import { allEngagement } from '../parts/emailSends.ts'
import { useMoney, useShortMoney } from '../parts/money.ts'
import { useStageMove } from '../parts/useStageMove.ts'
import { useCrm } from '../records/crm.ts'
import { BoardFilterBar } from './BoardFilterBar.tsx'
import { DealCard } from './DealCard.tsx'
import { PipelineSummary } from './PipelineSummary.tsx'
import { StageTools } from './StageTools.tsx'
import { StageTrend } from './StageTrend.tsx'
import { takeSnapshot, trendsOf } from './trends.ts'
import { cardFields, type Lane, lanes, useBoardPrefs } from './useBoardPrefs.ts'
import { useDealScores } from './useDealScores.ts'

/**
 * Typed by `Lane`, so a lane added there does not compile until it has a label here.
 */
const laneLabels: Record<Lane, string> = {
  none: 'No lanes',
  label: 'By label',
  outcome: 'By outcome',
  engagement: 'By engagement',
}

/**
 * One shared empty map, not a new one for each render: `renderCard` depends on it and would
 * otherwise change on every render until the data is there.
 */
const noHealth: ReadonlyMap<string, DealHealth> = new Map()
const noEngagement: ReadonlyMap<string, DealEngagement> = new Map()
/**
 * The calculation itself does not use `_today`. It is an argument so that a new day makes a
 * different call, even when deals, stages and activities are the same as before.
 */
const healthOn = rememberLast(
  (
    _today: Day,
    deals: readonly Deal[],
    stages: readonly Stage[],
    activities: readonly Activity[],
    rotDays: number,
  ) => computeDealHealth(deals, stages, activities, rotDays),
)

/**
 * Outside the component, so that the board is given the same functions on every render.
 */
const cardId = ({ id }: Deal) => id
const cardName = ({ title }: Deal) => title

/**
 * `LoadedBoard` sits inside a function, so it mounts, and its hooks run, only where `CrmView`
 * calls that function.
 */
export default function PipelineBoard() {
  return <CrmView>{() => <LoadedBoard />}</CrmView>
}

/** The active pipeline's deals by stage. A card is dragged on, or taken along with Ctrl or ⌘ and the arrows. */
function LoadedBoard() {
  const crm = useCrm()
  const {
    pipeline,
    pipelineDeals,
    stages,
    activities,
    settings,
    amountOf,
    canEdit,
    isSample,
    userId,
    activityQuery,
  } = crm
  const { openDeal, ask } = useDesk()
  const move = useStageMove()
  const money = useMoney()
  const short = useShortMoney()
  const [filters, setFilters] = useState(noFilters)
  /** Of those columns that are sorted, in each lane for itself. */
  const [sorts, setSorts] = useState<Readonly<Record<string, StageSort>>>({})
  const prefs = useBoardPrefs(userId)
  const { swimlaneMode: lane, visibleCardFields: fields, wipLimits } = prefs

  const { data: trends = [] } = useQuery(trendsOf(pipeline?.id ?? '', isSample))
  const { data: engagement = noEngagement } = useQuery(allEngagement(crm.workspaceId))
  const today = localToday()
  // Until the activities are here, a deal would look forgotten.
  const health = activityQuery.data
    ? healthOn(today, pipelineDeals, stages, activities, settings.dealRotDays)
    : noHealth
  const shown = useMemo(() => {
    // Won and lost deals would fill the board in a year; a filter brings them back.
    const wanted = filters.outcomes.length ? filters : { ...filters, outcomes: ['open' as const] }
    // Lanes by outcome get the filters untouched, or the won and lost lanes would stay empty until
    // somebody asked for them. With no outcome picked, `outcomes` is ['open'] for the other lane
    // modes and stays empty for this one.
    return filterBoardDeals(pipelineDeals, lane === 'outcome' ? filters : wanted, amountOf)
  }, [pipelineDeals, filters, lane, amountOf])
  // Undefined stands for no lanes, an empty list for lanes into which no deal falls. The rendering
  // below tells the two apart: one board for the first, a message for the second.
  const groups = useMemo(
    () => (lane === 'none' ? undefined : groupings[lane](shown, amountOf)),
    [lane, shown, amountOf],
  )
  // The key joins lane and stage and must match the one that `onSort` writes in `board`. `lane` is
  // a group's key here and hides the lane mode of the same name; without lanes it is empty and the
  // stage's id is the whole key.
  const sortOf = (stageId: string, lane: string) => sorts[lane + stageId] ?? 'default'
  const columnsOf = (deals: readonly Deal[], lane: string) => {
    // The columns are built from the stages, not from these groups, so an empty stage still gets
    // its column. A deal whose stage is not among `stages` appears in none.
    const held = Map.groupBy(deals, ({ stageId }) => stageId)
    return stages.map(({ id, name }): BoardColumn<Deal> => {
      const sort = sortOf(id, lane)
      return {
        id,
        name,
        isFixed: true,
        isOrdered: sort === 'default',
        cards: sortStageDeals(held.get(id) ?? [], sort, engagement, amountOf),
      }
    })
  }

  const { scores, scoring, scoreDeals } = useDealScores()
  // Keeps its identity until something the cards show has changed. Whatever a card is given
  // besides its deal has to be in the dependency list, or cards would go on showing old values.
  const renderCard = useCallback(
    (deal: Deal) => (
      <DealCard
        deal={deal}
        money={money}
        health={health.get(deal.id)}
        score={scores.get(deal.id)}
        engagement={engagement.get(deal.id)}
        today={today}
        fields={fields}
      />
    ),
    [money, health, scores, engagement, today, fields],
  )
  // The columns carry only a stage's id and name, so its colour is looked up here when the head is
  // drawn.
  const byId = new Map<string, Stage>(stages.map((stage) => [stage.id, stage]))
  // Draws one board, called once without lanes and otherwise once for each lane. `inLane` keeps
  // the lanes' sorts apart; limits are held by stage alone, so each lane's count is compared with
  // the same limit.
  const board = (deals: readonly Deal[], label: string, className: string, inLane = '') => {
    const columns = columnsOf(deals, inLane)
    return (
      <Board
        label={label}
        columns={columns}
        cardId={cardId}
        cardName={cardName}
        renderCard={renderCard}
        renderName={({ id, name, cards }) => (
          <span className="flex min-w-0 items-center gap-2">
            <span
              aria-hidden
              className="size-2 shrink-0 rounded-full"
              style={{ background: byId.get(id)?.color }}
            />
            <span className="truncate font-medium">{name}</span>
            <span
              title={money(sumOf(cards, amountOf))}
              className="text-muted-foreground text-xs tabular-nums"
            >
              {short(sumOf(cards, amountOf))}
            </span>
            {lane === 'none' && <StageTrend counts={trends.map((day) => day.get(id) ?? 0)} />}
          </span>
        )}
        onOpen={({ id }) => openDeal(id)}
        renderTools={({ id, name, cards }) => (
          <StageTools
            stage={name}
            count={cards.length}
            limit={wipLimits[id]}
            onLimit={(limit) => prefs.setWipLimit(id, limit)}
            sort={sortOf(id, inLane)}
            onSort={(sort) => setSorts({ ...sorts, [inLane + id]: sort })}
          />
        )}
        onMoveCard={
          canEdit
            ? (deal, stageId, index) => {
                // Relies on `stageId` being one of these columns, which come from the same
                // `stages`.
                const { cards, isOrdered } = columns.find(({ id }) => id === stageId)!
                // The index is read against the column without the moved card, which keeps a move
                // within one stage from being off by one. With A, B and C, and A dropped at index
                // 1, the others are B and C, so C's id is passed on.
                const others = cards.filter(({ id }) => id !== deal.id)
                // No neighbour is named in a sorted column, where the sort decides the place. Past
                // the last card `others[index]` is undefined as well, so both cases reach `move`
                // alike.
                move(deal, stageId, isOrdered ? others[index]?.id : undefined)
              }
            : undefined
        }
        onAdd={canEdit ? (stageId) => ask({ kind: 'deal', stageId }) : undefined}
        className={className}
      />
    )
  }

  // Asks for the pipeline's deals, not for `shown`: filters that match nothing must leave the
  // filter bar in sight, or nobody could clear them. It has to stay below the hooks, which must
  // run in the same order on every render.
  if (pipelineDeals.length === 0) {
    return (
      <EmptyState
        icon={Handshake}
        title="No deals yet"
        description="Each deal is a card that moves from stage to stage until it is won."
        actionLabel={canEdit ? 'New deal' : undefined}
        onAction={() => ask({ kind: 'deal' })}
      />
    )
  }
  // Scoring takes its deals from the columns without lanes, stage by stage and in the sorts chosen
  // there, even while lanes are showing.
  return (
    <div className="flex h-full min-h-0 flex-col gap-3">
      <PipelineSummary deals={shown} />
      <div className="flex flex-wrap items-center gap-2">
        <BoardFilterBar filters={filters} onChange={setFilters} currency={settings.currency} />
        {canEdit && !isSample && pipeline && (
          <IconButton
            icon={Camera}
            label="Capture a snapshot of today"
            onClick={() => void takeSnapshot(pipeline.id)}
          />
        )}
        {canEdit && !isSample && (
          <AiButton
            variant="outline"
            size="sm"
            call={scoring}
            onClick={() => scoreDeals(columnsOf(shown, '').flatMap(({ cards }) => cards))}
          >
            Score
          </AiButton>
        )}
        <div className="ml-auto flex gap-2">
          <DropdownMenu
            align="end"
            trigger={
              <Button variant="outline" size="sm">
                Cards
              </Button>
            }
          >
            {cardFields.map(({ key, label }) => (
              <MenuCheckItem
                key={key}
                checked={fields.includes(key)}
                onCheckedChange={() => prefs.toggleCardField(key)}
              >
                {label}
              </MenuCheckItem>
            ))}
          </DropdownMenu>
          <Select
            size="sm"
            aria-label="Lanes"
            className="w-36"
            value={lane}
            onValueChange={prefs.setSwimlaneMode}
            options={lanes.map((value) => ({ value, label: laneLabels[value] }))}
          />
        </div>
      </div>
      <AiNotice call={scoring} />
      {groups === undefined ? (
        board(shown, 'Pipeline', 'max-h-none min-h-0 flex-1')
      ) : groups.length === 0 ? (
        <p className="py-8 text-center text-muted-foreground">
          No deals match the current filters.
        </p>
      ) : (
        <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto">
          {groups.map((group) => (
            <Collapsible
              key={group.key}
              defaultOpen
              title={
                <span className="flex items-center gap-2">
                  <span
                    aria-hidden
                    className="size-2 rounded-full"
                    style={{ background: group.color }}
                  />
                  {group.label}
                  <span className="font-normal text-muted-foreground">
                    {counted(group.deals.length, 'deal')} · {money(group.totalValue)}
                  </span>
                </span>
              }
            >
              {board(group.deals, group.label, 'max-h-96', group.key)}
            </Collapsible>
          ))}
        </div>
      )}
    </div>
  )
}
