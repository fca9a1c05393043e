/*
 * Draws one candidate for the board and, while selected, a row of buttons for moving them or
 * opening their profile. It holds no state: the parent says whether the card is selected, and both
 * actions are handed back through callbacks. The stages on offer are worked out from the status
 * vocabulary and the candidate's present status.
 */
import { CalendarPlus, UserRound } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { CardTitle } from '#core/views/CardTitle.tsx'
import { type CandidateStatus, candidateStatuses } from '#lib/assessments/vocabulary.ts'
import { Score, Tags } from '../parts/chips.tsx'
import type { AssessmentCandidate } from '../records/candidates.ts'

/**
 * The order in which candidateStatuses declares its keys decides what the card offers: the first
 * three stages other than the present one, not the next three. With stages A to E, a candidate in
 * B is offered A, C and D, and one in E is offered A, B and C. The cast is needed because
 * Object.keys is typed as plain strings.
 */
const stages = Object.keys(candidateStatuses) as CandidateStatus[]

interface PipelineCardProps {
  candidate: AssessmentCandidate
  isSelected: boolean
  /**
   * Receives the chosen stage, which is never the candidate's present status, as that one is
   * filtered out of the buttons.
   */
  onMove: (stage: CandidateStatus) => void
  onOpen: () => void
}

/** A candidate on the board. Once selected, it says where it can go without being dragged. */
export function PipelineCard({ candidate, isSelected, onMove, onOpen }: PipelineCardProps) {
  // An average_score of null hides the score, while 0 is shown like any other value. status is
  // used to leave the present stage out of the buttons.
  const { name, email, status, tags, average_score, created_at } = candidate
  const { date } = useNotation()
  return (
    <div
      className={cn(
        'flex flex-col gap-1 rounded-md p-3',
        isSelected && 'outline-1 outline-warning -outline-offset-1',
      )}
    >
      <span className="flex items-center justify-between gap-2">
        <CardTitle className="truncate font-medium" aria-expanded={isSelected}>
          {name}
        </CardTitle>
        {average_score !== null && <Score value={average_score} />}
      </span>
      <span className="truncate text-muted-foreground text-xs">{email}</span>
      <Tags tags={tags} />
      <span className="flex items-center gap-1 text-muted-foreground text-xs">
        <CalendarPlus aria-hidden className="size-3" /> {date(created_at)}
      </span>
      {isSelected && (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps its buttons' presses from the card.
        // biome-ignore lint/a11y/useKeyWithClickEvents: the buttons have keys of their own.
        <div
          data-no-drag
          onClick={(event) => event.stopPropagation()}
          className="mt-1 flex flex-wrap items-center gap-1 border-t pt-2 text-xs"
        >
          <span className="w-full text-muted-foreground">Move to:</span>
          {stages
            .filter((stage) => stage !== status)
            .slice(0, 3)
            .map((stage) => (
              <Button key={stage} variant="outline" size="sm" onClick={() => onMove(stage)}>
                <span
                  aria-hidden
                  className="size-2 rounded-full"
                  style={{ background: candidateStatuses[stage].stage }}
                />
                {candidateStatuses[stage].label}
              </Button>
            ))}
          <Button variant="ghost" size="sm" onClick={onOpen}>
            <UserRound aria-hidden /> Open profile
          </Button>
        </div>
      )}
    </div>
  )
}
