/*
 * Shows the candidates as a board with one column for each status, and changes the status when a
 * card is moved. Each column reads its own pages, so it can be read further without the others,
 * while all share the same search. A move, whether by dragging or from the card itself, goes
 * through `move`, which saves the status and then opens a dialog for those who were hired. Cards
 * are costly to redraw, so the function that draws them and the list of columns are kept the same
 * for as long as possible.
 */
import { useCallback, useMemo, useRef, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { Board } from '#core/views/Board.tsx'
import { type CandidateStatus, candidateStatuses } from '#lib/assessments/vocabulary.ts'
import { useExamora } from '../parts/useExamora.ts'
import { type AssessmentCandidate, candidates } from '../records/candidates.ts'
import { useCounts } from '../records/figures.ts'
import { HiredDialog } from './HiredDialog.tsx'
import { PipelineCard } from './PipelineCard.tsx'

/**
 * The columns stand in the order of the keys in `candidateStatuses`. The cast is needed because
 * `Object.keys` is typed as plain strings.
 */
const stages = Object.keys(candidateStatuses) as CandidateStatus[]
const lookOfStage = (id: string) => candidateStatuses[id as CandidateStatus]

interface CandidateBoardProps {
  search: string
  /** What a press on a card does: it opens the profile, unless the card is to say where it can go. */
  hasMoves?: boolean
  className?: string
}

/** The candidates by how far they have come. A card is moved to another stage by hand. */
export function CandidateBoard({ search, hasMoves, className }: CandidateBoardProps) {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  // Used only with `hasMoves`: a press selects the card, a second press on the same card or Escape
  // lets it go. Without `hasMoves` a press opens the profile and this stays undefined.
  const [selected, setSelected] = useState<string>()
  const [hired, setHired] = useState<AssessmentCandidate>()
  // Totals for each status, to show that a column is not complete: with 25 cards read and a total
  // of 40, `of 40` stands beside its name. Once as many cards are there as the total says, it
  // disappears.
  const counts = useCounts(workspaceId).data?.candidates
  const found = useSettled(search)
  const wish = { search: { text: found, columns: ['name', 'email'] } }
  // Written out one by one because each is a hook, and hooks have to be called in the same number
  // and order on every render. The stages come from `candidateStatuses`, so a status added there
  // needs a line here too; otherwise `columns[id]` is undefined for it.
  const columns = {
    invited: candidates.usePages(workspaceId, { ...wish, only: { status: 'invited' } }),
    in_progress: candidates.usePages(workspaceId, { ...wish, only: { status: 'in_progress' } }),
    completed: candidates.usePages(workspaceId, { ...wish, only: { status: 'completed' } }),
    reviewed: candidates.usePages(workspaceId, { ...wish, only: { status: 'reviewed' } }),
    hired: candidates.usePages(workspaceId, { ...wish, only: { status: 'hired' } }),
    rejected: candidates.usePages(workspaceId, { ...wish, only: { status: 'rejected' } }),
  }
  // A card dropped on its own column costs no request. The dialog for the hired waits for the
  // update, so it does not open if saving fails, and it gets the card as it was before the move.
  const move = async (card: AssessmentCandidate, status: string) => {
    if (status === card.status) return
    await candidates.update({ id: card.id, status })
    if (status === 'hired') setHired(card)
  }
  // All cards are drawn anew whenever `renderCard` is another function.
  const moveCard = useRef(move)
  // Set on every render, so a card drawn earlier still calls the latest `move` when it is used.
  // The same goes for `openProfile` below; this is what lets `renderCard` leave both out of its
  // dependencies.
  moveCard.current = move
  const openProfile = useRef((_id: string) => {})
  openProfile.current = (id) => open(`candidates/${id}`)
  const renderCard = useCallback(
    (card: AssessmentCandidate) => (
      <PipelineCard
        candidate={card}
        isSelected={card.id === selected}
        onMove={(status) => void moveCard.current(card, status)}
        onOpen={() => openProfile.current(card.id)}
      />
    ),
    [selected],
  )
  // Made anew only when the rows of a column are another array, not on every render. The list of
  // dependencies always has the same length, as React requires, because `stages` is fixed when the
  // module loads.
  const shown = useMemo(
    () =>
      stages.map((id) => ({
        id,
        name: candidateStatuses[id].label,
        cards: columns[id].rows,
        isFixed: true,
        isOrdered: false,
      })),
    // biome-ignore lint/correctness/useExhaustiveDependencies: the lists themselves say when they are others.
    stages.map((id) => columns[id].rows),
  )
  // A failure takes the place of the whole board only if a column has nothing to show. A column
  // that has data from before and fails on a later read keeps its cards.
  const failed = Object.values(columns).find(({ query }) => query.error && !query.data)
  if (failed) {
    // Reads all the columns again, not just the one that failed, since the others may have failed
    // for the same reason and only the first is found.
    const readAgain = () => Object.values(columns).forEach(({ query }) => void query.refetch())
    return <LoadFailure error={failed.query.error!} onRetry={readAgain} />
  }
  return (
    <>
      <Board
        label="Candidates by status"
        className={cn('max-h-none min-h-0 flex-1', className)}
        columns={shown}
        cardId={({ id }) => id}
        cardName={({ name }) => name}
        renderCard={renderCard}
        columnWidth={230}
        renderEmpty={(id) => (hasMoves ? lookOfStage(id).empty : 'Drop here')}
        renderName={({ id, name }) => (
          <span className="flex items-center gap-2">
            <span
              aria-hidden
              className="size-2 rounded-full"
              style={{ background: hasMoves ? lookOfStage(id).stage : lookOfStage(id).color }}
            />
            {name}
            {(counts?.[id] ?? 0) > columns[id as CandidateStatus].rows.length && (
              <span className="text-muted-foreground tabular-nums">of {counts?.[id]}</span>
            )}
          </span>
        )}
        renderAdd={(id) => {
          // Missing when the column has nothing further to read, and then there is no button.
          const { readOn } = columns[id as CandidateStatus]
          return (
            readOn && (
              <Button variant="ghost" size="sm" onClick={() => void readOn()}>
                Show more
              </Button>
            )
          )
        }}
        onOpen={({ id }) =>
          hasMoves ? setSelected(id === selected ? undefined : id) : open(`candidates/${id}`)
        }
        onEscape={() => setSelected(undefined)}
        onMoveCard={(card, status) => void move(card, status)}
      />
      {hired && <HiredDialog candidate={hired} onClose={() => setHired(undefined)} />}
    </>
  )
}
