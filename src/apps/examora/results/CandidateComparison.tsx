/*
 * Lets the user pick candidates into one slot per palette colour and compares what their tests
 * measured, as a table and a radar chart. The list of chosen candidates drives everything: its ids
 * go into the results query, and the results are grouped back into one profile per candidate, in
 * the same order. That shared order ties a slot, its colour, its table column and its chart shape
 * together by index. Table and chart wait until the query has data, while the cards show straight
 * away from the picked records.
 */
import { UserPlus, X } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Radar } from '#core/ui/Radar.tsx'
import { competencies, competencyKeys, measuredProfile } from '#lib/assessments/competencies.ts'
import { CandidateChooser } from '../candidates/CandidateChooser.tsx'
import { NoData } from '../parts/chips.tsx'
import type { AssessmentCandidate } from '../records/candidates.ts'
import { useResultsOf } from '../records/results.ts'
import { comparisonPalette } from './ResultComparison.tsx'

/** Up to four candidates side by side, in what tests have measured. */
export default function CandidateComparison() {
  // Whole candidate records are kept, not just ids, because the cards read name, email and average
  // score from them. The average on a card therefore comes from the record as it was when picked,
  // not from the results query below.
  const [chosen, setChosen] = useState<AssessmentCandidate[]>([])
  const { figure } = useNotation()
  const [isPicking, setPicking] = useState(false)
  // The ids follow the chosen list, so adding or leaving out a candidate changes what is asked
  // for. One query covers everybody, which is why its results have to be split by candidate
  // afterwards.
  const query = useResultsOf(chosen.map(({ id }) => id))
  // Without data this is an empty list, so the profiles below can still be computed on each
  // render. The markup checks query.data itself before it shows table or chart, so that a missing
  // answer isn't drawn as missing scores.
  const results = query.data ?? []
  // One profile per chosen candidate, in the same order, even for somebody without results. The
  // lookups by index further down (chosen[i]!, profiles[i]!) rely on both lists having the same
  // length and order. A competency counts as shared when its key is in every profile; with nobody
  // chosen that holds for all keys, which does no harm since the chart needs at least two
  // candidates.
  const profiles = chosen.map(({ id }) =>
    measuredProfile(results.filter(({ candidate_id }) => candidate_id === id)),
  )
  // Only what all of them were tested in can be compared.
  const shared = competencyKeys.filter((key) => profiles.every((profile) => key in profile))
  return (
    <>
      <div className="@container shrink-0">
        <ul className="grid @3xl:grid-cols-4 grid-cols-2 gap-3">
          {comparisonPalette.map((color, i) => {
            // Undefined once i reaches the number of chosen, and the slot then shows a button.
            // Just the button at i === chosen.length is enabled, so slots fill from the left: with
            // two chosen, the third slot can be clicked and the fourth is disabled. With four
            // chosen no button is left, which is what caps the list. Leaving somebody out moves
            // those after them one slot to the left, and so to another colour.
            const candidate = chosen[i]
            return (
              <li key={color}>
                {candidate ? (
                  <Card className="relative flex h-full flex-col gap-0.5">
                    <IconButton
                      size="icon-sm"
                      icon={X}
                      label={`Leave out ${candidate.name}`}
                      className="absolute top-2 right-2"
                      onClick={() => setChosen(chosen.filter(({ id }) => id !== candidate.id))}
                    />
                    <span className="truncate pr-8 font-medium">{candidate.name}</span>
                    <span className="truncate text-muted-foreground text-xs">
                      {candidate.email}
                    </span>
                    <span className="font-semibold text-xl">
                      <span aria-hidden style={{ color }}>
                        ●{' '}
                      </span>
                      {candidate.average_score === null ? (
                        <NoData />
                      ) : (
                        `${figure(candidate.average_score)}% avg`
                      )}
                    </span>
                  </Card>
                ) : (
                  <button
                    type="button"
                    disabled={i !== chosen.length}
                    onClick={() => setPicking(true)}
                    className="flex h-full min-h-20 w-full flex-col items-center justify-center gap-1 rounded-lg border border-dashed text-muted-foreground enabled:hover:bg-accent disabled:opacity-45"
                  >
                    <UserPlus aria-hidden className="size-5" />
                    Add Candidate
                  </button>
                )}
              </li>
            )
          })}
        </ul>
      </div>
      {query.error && !query.data && <LoadFailure error={query.error} onRetry={query.refetch} />}
      {chosen.length > 0 && query.data && (
        <Card>
          <table className="w-full table-fixed">
            <thead>
              <tr className="text-muted-foreground">
                <th scope="col" className="pb-2 text-start font-normal">
                  Measured
                </th>
                {chosen.map(({ id, name }) => (
                  <th key={id} scope="col" className="pb-2 text-right font-normal">
                    {name}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody className="divide-y">
              {competencyKeys.map((key) => {
                // A missing value counts as -1, below a score of 0, so it can't win. With 72,
                // nothing and 85 the maximum is 85 and the third cell turns bold; equal best
                // scores all turn bold. If nobody was measured the maximum is -1, which no cell
                // matches, because the cell compares the raw undefined. A lone candidate gets no
                // bold at all.
                const best = Math.max(...profiles.map((profile) => profile[key] ?? -1))
                return (
                  <tr key={key}>
                    <th scope="row" className="py-2 text-start font-normal">
                      {competencies[key].label}
                    </th>
                    {profiles.map((profile, i) => (
                      <td
                        key={chosen[i]!.id}
                        className={cn(
                          'text-right tabular-nums',
                          profile[key] === best && chosen.length > 1 && 'font-semibold',
                        )}
                      >
                        {profile[key] ?? <NoData />}
                      </td>
                    ))}
                  </tr>
                )
              })}
            </tbody>
          </table>
        </Card>
      )}
      {chosen.length > 1 &&
        query.data &&
        (shared.length > 2 ? (
          <Card>
            <Radar
              label="Candidates in what all of them were tested in"
              axes={shared.map((key) => ({ label: competencies[key].label, most: 100 }))}
              shapes={chosen.map(({ name }, i) => ({
                name,
                color: comparisonPalette[i],
                values: shared.map((key) => profiles[i]![key] ?? 0),
              }))}
            />
          </Card>
        ) : (
          <Notice>
            They share fewer than three tested sides, so there is nothing to draw. Invite them to
            the same assessment.
          </Notice>
        ))}
      {isPicking && (
        <Dialog open onOpenChange={() => setPicking(false)} title="Add Candidate">
          <DialogBody>
            <CandidateChooser
              chosen={chosen.map(({ id }) => id)}
              onChoose={(candidate) => {
                // A candidate already in the list is not added again, since the ids serve as React
                // keys and a repeated one would clash. A new one goes to the end and takes the
                // next free colour.
                if (!chosen.some(({ id }) => id === candidate.id)) setChosen([...chosen, candidate])
                // Closes the dialog even when the choice was a duplicate, so each opening adds at
                // most one candidate.
                setPicking(false)
              }}
            />
          </DialogBody>
        </Dialog>
      )}
    </>
  )
}
