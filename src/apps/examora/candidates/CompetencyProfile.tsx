/*
 * Draws one row per competency from the values that measuredProfile derives from the results, and
 * names the test sections below them.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { competencies, competencyKeys, measuredProfile } from '#lib/assessments/competencies.ts'
import { sectionsOf } from '#lib/assessments/results.ts'
import { NoData } from '../parts/chips.tsx'
import type { AssessmentResult } from '../records/results.ts'

/** What tests have measured. A side that none of them touched has no value, and gets none. */
export function CompetencyProfile({ results }: { results: readonly AssessmentResult[] }) {
  const measured = measuredProfile(results)
  // The Set drops repeated names and keeps the order of first sight: results with the sections A,
  // B and then B, C give "A, B, C".
  const sections = [
    ...new Set(results.flatMap((result) => sectionsOf(result.section_scores)).map((s) => s.name)),
  ]
  return (
    <Card className="flex flex-col gap-2.5">
      {competencyKeys.map((key) => {
        // Undefined is not the same as 0: a measured 0 gets a bar and its number, an unmeasured
        // side gets NoData. The empty span keeps the middle grid column filled, so the last one
        // stays in place.
        const value = measured[key]
        return (
          <div key={key} className="grid grid-cols-[9rem_1fr_4rem] items-center gap-3">
            <span>{competencies[key].label}</span>
            {value === undefined ? <span /> : <Bar fraction={value / 100} />}
            <span className="text-right tabular-nums">
              {value === undefined ? <NoData /> : value}
            </span>
          </div>
        )
      })}
      {sections.length > 0 && (
        <p className="mt-1 text-muted-foreground text-xs">
          From the tests {sections.join(', ')}, sorted by their names.
        </p>
      )}
    </Card>
  )
}
