import { useState } from 'react'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { Score } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type AssessmentCandidate, candidates } from '../records/candidates.ts'

interface CandidateChooserProps {
  chosen: readonly string[]
  onChoose: (candidate: AssessmentCandidate) => void
}

/** A list at the side, from which somebody is chosen. The best come first. */
export function CandidateChooser({ chosen, onChoose }: CandidateChooserProps) {
  const { workspaceId } = useExamora()
  const [search, setSearch] = useState('')
  const { rows, isLoading } = candidates.usePages(workspaceId, {
    search: { text: useSettled(search), columns: ['name', 'email'] },
    sort: { column: 'average_score', direction: 'desc' },
  })
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <SearchField label="Search candidates" value={search} onValueChange={setSearch} />
      <ul className="flex max-h-[60dvh] flex-col gap-1 overflow-y-auto">
        {rows.map((candidate) => (
          <li key={candidate.id}>
            <button
              type="button"
              aria-pressed={chosen.includes(candidate.id)}
              onClick={() => onChoose(candidate)}
              className="flex w-full items-center gap-2 rounded-md px-2.5 py-1.5 text-start hover:bg-accent aria-pressed:bg-primary-tint"
            >
              <span className="min-w-0 flex-1">
                <span className="block truncate">{candidate.name}</span>
                <span className="block truncate text-muted-foreground text-xs">
                  {candidate.email}
                </span>
              </span>
              <Score value={candidate.average_score} />
            </button>
          </li>
        ))}
      </ul>
      {!isLoading && rows.length === 0 && (
        <p className="text-muted-foreground">No candidates found.</p>
      )}
    </div>
  )
}
