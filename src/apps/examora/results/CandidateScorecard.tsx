/*
 * Shows, for one chosen candidate, the score of each test section next to the average of that
 * section in the workspace. The outer component holds the choice and mounts the inner one per
 * candidate. The inner one loads that candidate's results and the section averages separately,
 * flattens the results into rows and matches each row to its average by section name.
 */
import { UserCheck } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { sectionsOf } from '#lib/assessments/results.ts'
import { CandidateChooser } from '../candidates/CandidateChooser.tsx'
import { CandidateChip } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import type { AssessmentCandidate } from '../records/candidates.ts'
import { useSections } from '../records/figures.ts'
import { useResultsOf } from '../records/results.ts'

/** One candidate after the other, each section beside the mean of everybody who took it. */
export default function CandidateScorecard() {
  // Starts undefined, which shows the hint instead of a card. Choosing another candidate replaces
  // the first, as there is no list here.
  const [chosen, setChosen] = useState<AssessmentCandidate>()
  return (
    <div className="@container">
      <div className="grid @3xl:grid-cols-[18rem_1fr] items-start gap-5">
        <CandidateChooser chosen={chosen ? [chosen.id] : []} onChoose={setChosen} />
        {chosen ? (
          <Card className="flex flex-col gap-4">
            <Measured key={chosen.id} candidate={chosen} />
          </Card>
        ) : (
          <EmptyHint
            icon={UserCheck}
            title="Choose somebody"
            hint="You see what each test measured, and how others did in it."
          />
        )}
      </div>
    </div>
  )
}

/**
 * Mounted under the candidate's id as key, so switching candidates starts it afresh. It takes the
 * record from the chooser for name and status, and fetches just the results itself.
 */
function Measured({ candidate }: { candidate: AssessmentCandidate }) {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { figure } = useNotation()
  // The hook takes a list of ids, hence the array of one.
  const query = useResultsOf([candidate.id])
  const results = query.data ?? []
  // Defaults to an empty list, so the lookup by name below works before the averages have arrived
  // or if they fail. The scores don't wait for them.
  const { data: means = [] } = useSections(workspaceId)
  // One row per section of each result: two results with two and three sections give five rows.
  // The result travels along because the same section name can occur in several results, and the
  // row key needs result id and name together to stay unique.
  const sections = results.flatMap((result) =>
    sectionsOf(result.section_scores).map((section) => ({ ...section, result })),
  )
  return (
    <>
      <header className="flex items-center gap-3">
        <h2 className="truncate font-semibold text-lg">{candidate.name}</h2>
        <CandidateChip value={candidate.status} />
        <Button
          variant="outline"
          size="sm"
          className="ml-auto"
          onClick={() => open(`candidates/${candidate.id}`)}
        >
          Profile
        </Button>
      </header>
      {query.error && !query.data && <LoadFailure error={query.error} onRetry={query.refetch} />}
      {query.data && sections.length === 0 && <p className="text-muted-foreground">No data yet.</p>}
      {sections.map(({ name, score, result }) => {
        // Averages are matched by section name alone, so the spelling must be the same on both
        // sides. The line below the bar shows the average from a count of two results upwards; a
        // count of one, or no match, gives the other text.
        const mean = means.find(({ section }) => section === name)
        // Scores run from 0 to 100 while the bar takes a fraction: 72.6 fills it to 0.726 and
        // reads as 73%.
        return (
          <div key={`${result.id} ${name}`} className="flex flex-col gap-1">
            <span className="flex justify-between gap-3">
              <span className="truncate font-medium">{name}</span>
              <span className="tabular-nums">{Math.round(score)}%</span>
            </span>
            <Bar fraction={score / 100} />
            <span className="text-muted-foreground text-xs">
              {mean && mean.count > 1
                ? `Everybody here: ${figure(mean.average)}%, of ${mean.count} results`
                : 'Nobody else has taken it'}
            </span>
          </div>
        )
      })}
    </>
  )
}
