/*
 * Puts several results next to each other in a dialog, one column per result and one row per
 * section, below a row for the total. Rows are built first, each with one value per result in the
 * order of the results, and the best value of a row is then found while it is drawn. It also
 * exports the colours that mark columns by their position.
 */
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { gradeForPercentage, sectionsOf } from '#lib/assessments/results.ts'
import { NoData } from '../parts/chips.tsx'
import type { AssessmentResult } from '../records/results.ts'

/** The first compared one is amber, the second blue, the third emerald. */
export const comparisonPalette = ['#f59e0b', '#3b82f6', '#10b981', '#a855f7']

interface ResultComparisonProps {
  /**
   * The order decides the columns and their colours, and the cells find their result again by
   * index.
   */
  results: readonly AssessmentResult[]
  onClose: () => void
}

/** Up to three results side by side, with a star at the best of each row. */
export function ResultComparison({ results, onClose }: ResultComparisonProps) {
  // The set drops repeated names and keeps them in the order first seen. Results with sections
  // SQL, Logic and Logic, Writing give the rows SQL, Logic, Writing.
  const names = [
    ...new Set(results.flatMap((result) => sectionsOf(result.section_scores)).map((s) => s.name)),
  ]
  // Each row holds one value per result, with null where a result lacks that section, so the
  // columns stay aligned. The ?? keeps a real score of 0 apart from a missing one.
  const rows = [
    { label: 'Score', values: results.map(({ percentage }) => percentage) },
    ...names.map((name) => ({
      label: name,
      values: results.map(
        (result) =>
          sectionsOf(result.section_scores).find((section) => section.name === name)?.score ?? null,
      ),
    })),
  ]
  // The dialog is open for as long as it is mounted; closing it just calls onClose, and the caller
  // has to stop rendering it.
  return (
    <Dialog open onOpenChange={onClose} size="lg" title="Compare results">
      <DialogBody>
        <table className="w-full">
          <thead>
            <tr>
              <td />
              {results.map(({ id, candidate_name, assessment_title }, i) => (
                <th key={id} scope="col" className="px-2 pb-3 font-medium">
                  <span style={{ color: comparisonPalette[i] }}>●</span> {candidate_name}
                  <span className="block font-normal text-muted-foreground text-xs">
                    {assessment_title}
                  </span>
                </th>
              ))}
            </tr>
          </thead>
          <tbody className="divide-y">
            {rows.map(({ label, values }) => {
              // Null counts as -1 and so loses to a score of 0. For 80, null and 92 the best is
              // 92: the third cell gets the star and the second shows no data. Equal best values
              // each get a star.
              const best = Math.max(...values.map((value) => value ?? -1))
              return (
                <tr key={label}>
                  <th scope="row" className="py-2 text-start font-normal">
                    {label}
                  </th>
                  {values.map((value, i) => (
                    <td key={results[i]!.id} className="px-2 text-center tabular-nums">
                      {value === null ? (
                        <NoData />
                      ) : (
                        <span className={value === best ? 'font-semibold' : undefined}>
                          {value}%{label === 'Score' && ` ${gradeForPercentage(value).letter}`}
                          {value === best && <span className="text-warning"> ★</span>}
                        </span>
                      )}
                    </td>
                  ))}
                </tr>
              )
            })}
          </tbody>
        </table>
      </DialogBody>
    </Dialog>
  )
}
