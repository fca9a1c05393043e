/*
 * Offers a searchable list of candidates from which the caller lets somebody be picked. It keeps
 * only the search text itself: `chosen` says which rows look pressed, and a press is just reported
 * through `onChoose`. Whether a second press takes somebody out again is therefore up to the
 * caller.
 */
import { useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { CandidateChip, Score } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type AssessmentCandidate, candidates } from '../records/candidates.ts'

/**
 * `chosen` holds ids while `onChoose` hands over the whole candidate, so the caller need not look
 * the record up again.
 */
interface CandidateChooserProps {
  chosen: readonly string[]
  onChoose: (candidate: AssessmentCandidate) => void
}

/**
 * Null stays null, so that no score is not turned into a score of 0, which is what
 * `Math.round(null)` would give. A real 0 also comes back as 0, and 72.6 becomes 73.
 */
const rounded = (score: number | null) => score && Math.round(score)

/** A list at the side, from which somebody is chosen. The best come first. */
export function CandidateChooser({ chosen, onChoose }: CandidateChooserProps) {
  const { workspaceId } = useExamora()
  const [search, setSearch] = useState('')
  // The order is part of the query and not made from the loaded rows. Sorting here would only rank
  // the pages read so far, and somebody better could still turn up behind `Show more`. The
  // sentence for an empty list waits until loading is over, so that it does not appear before the
  // first answer.
  const { rows, isLoading, readOn } = candidates.usePages(workspaceId, {
    search: { text: useSettled(search), columns: ['name', 'email'] },
    sort: { column: 'average_score', direction: 'desc' },
  })
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <SearchField label="Search candidates" value={search} onValueChange={setSearch} />
      <ul className="flex max-h-64 @3xl:max-h-[60dvh] flex-col gap-1 overflow-y-auto">
        {rows.map((candidate) => (
          <li key={candidate.id}>
            <button
              type="button"
              aria-pressed={chosen.includes(candidate.id)}
              onClick={() => onChoose(candidate)}
              className="flex w-full items-center gap-2 rounded-md px-2.5 py-1.5 text-start hover:bg-accent aria-pressed:bg-primary-tint"
            >
              <Avatar name={candidate.name} />
              <span className="min-w-0 flex-1">
                <span className="block truncate">{candidate.name}</span>
                <span className="block truncate text-muted-foreground text-xs">
                  {candidate.email}
                </span>
              </span>
              <span className="flex flex-col items-end gap-0.5">
                <Score value={rounded(candidate.average_score)} marks={[70, 50]} />
                <CandidateChip value={candidate.status} />
              </span>
            </button>
          </li>
        ))}
        {readOn && (
          <li>
            <Button variant="ghost" size="sm" onClick={() => void readOn()}>
              Show more
            </Button>
          </li>
        )}
      </ul>
      {!isLoading && rows.length === 0 && (
        <p className="text-muted-foreground">No candidates found.</p>
      )}
    </div>
  )
}
