/*
 * Shows a candidate chooser beside the reviewers' scorecards of whoever is chosen. The chosen
 * candidate is the one piece of state here: the chooser sets it, and the right side reads it,
 * falling back to a hint while nobody is chosen.
 */
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { CandidateChooser } from '../candidates/CandidateChooser.tsx'
import { ReviewerScorecards } from '../candidates/ReviewerScorecards.tsx'
import type { AssessmentCandidate } from '../records/candidates.ts'

/** What the team thinks of each candidate. */
export default function CandidateFeedback() {
  // Undefined until the first choice. The chooser expects a list of ids, so the single choice is
  // wrapped in an array, or an empty one is passed.
  const [chosen, setChosen] = useState<AssessmentCandidate>()
  // The key on the scorecards makes React mount them anew for another candidate, so local state
  // inside, such as a half-written entry, can't carry over from one person to the next.
  return (
    <div className="@container">
      <div className="grid @3xl:grid-cols-[18rem_1fr] items-start gap-5">
        <CandidateChooser chosen={chosen ? [chosen.id] : []} onChoose={setChosen} />
        <section className="flex min-w-0 flex-col gap-3">
          {chosen ? (
            <>
              <h2 className="font-semibold text-lg">{chosen.name}</h2>
              <ReviewerScorecards key={chosen.id} candidateId={chosen.id} />
            </>
          ) : (
            <Card>
              <Notice title="Judge alone first">
                Choose a candidate and write your scorecard. Then those of your colleagues open, so
                that nobody is led by the first who spoke.
              </Notice>
            </Card>
          )}
        </section>
      </div>
    </div>
  )
}
