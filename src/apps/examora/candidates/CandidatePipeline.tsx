import { useCallback, useMemo, useRef, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { Board } from '#core/views/Board.tsx'
import { type CandidateStatus, candidateStatuses } from '#lib/assessments/vocabulary.ts'
import { useExamora } from '../parts/useExamora.ts'
import { type AssessmentCandidate, candidates } from '../records/candidates.ts'
import { useCounts } from '../records/figures.ts'
import { HiredDialog } from './HiredDialog.tsx'
import { PipelineCard } from './PipelineCard.tsx'

const stages = Object.keys(candidateStatuses) as CandidateStatus[]

/** How far each candidate has come. A card is moved to another stage by hand. */
export default function CandidatePipeline() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const [search, setSearch] = useState('')
  const [selected, setSelected] = useState<string>()
  const [hired, setHired] = useState<AssessmentCandidate>()
  const counts = useCounts(workspaceId).data?.candidates
  const found = useSettled(search)
  const wish = { search: { text: found, columns: ['name', 'email'] } }
  const columns = {
    invited: candidates.usePages(workspaceId, { ...wish, only: { status: 'invited' } }),
    in_progress: candidates.usePages(workspaceId, { ...wish, only: { status: 'in_progress' } }),
    completed: candidates.usePages(workspaceId, { ...wish, only: { status: 'completed' } }),
    reviewed: candidates.usePages(workspaceId, { ...wish, only: { status: 'reviewed' } }),
    hired: candidates.usePages(workspaceId, { ...wish, only: { status: 'hired' } }),
    rejected: candidates.usePages(workspaceId, { ...wish, only: { status: 'rejected' } }),
  }
  const move = async (card: AssessmentCandidate, status: string) => {
    if (status === card.status) return
    await candidates.update({ id: card.id, status })
    if (status === 'hired') setHired(card)
  }
  // All cards are drawn anew whenever `renderCard` is another function.
  const moveCard = useRef(move)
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
  return (
    <div className="flex h-full min-h-0 flex-col gap-4 py-5">
      <Toolbar className="px-6">
        <SearchField label="Search candidates" value={search} onValueChange={setSearch} />
      </Toolbar>
      <Board
        label="Pipeline"
        className="max-h-none min-h-0 flex-1 px-6 pb-4"
        columns={shown}
        cardId={({ id }) => id}
        cardName={({ name }) => name}
        renderCard={renderCard}
        columnWidth={230}
        emptyText=""
        renderName={({ id, name }) => (
          <span className="flex items-center gap-2">
            <span
              aria-hidden
              className="size-2 rounded-full"
              style={{ background: candidateStatuses[id as CandidateStatus].color }}
            />
            {name}
            {(counts?.[id] ?? 0) > columns[id as CandidateStatus].rows.length && (
              <span className="text-muted-foreground tabular-nums">of {counts?.[id]}</span>
            )}
          </span>
        )}
        renderAdd={(id) => {
          const { readOn, rows } = columns[id as CandidateStatus]
          if (rows.length === 0)
            return (
              <p className="px-2 py-1 text-muted-foreground text-xs">
                {candidateStatuses[id as CandidateStatus].empty}
              </p>
            )
          return (
            readOn && (
              <Button variant="ghost" size="sm" onClick={() => void readOn()}>
                Show more
              </Button>
            )
          )
        }}
        onOpen={({ id }) => setSelected(id === selected ? undefined : id)}
        onEscape={() => setSelected(undefined)}
        onMoveCard={(card, status) => void move(card, status)}
      />
      {hired && <HiredDialog candidate={hired} onClose={() => setHired(undefined)} />}
    </div>
  )
}
