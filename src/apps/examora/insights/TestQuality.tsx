/*
 * Averages what the question figures of a workspace hold into two measures, discrimination and
 * difficulty. The other three measures are fixed at "No data", each with the reason beside it.
 */
import { Card } from '#core/ui/Card.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { mean } from '#lib/number.ts'
import { useExamora } from '../parts/useExamora.ts'
import { useQuestionFigures } from './useQuestionFigures.ts'

/** What the answers themselves tell of the tests. For the rest it takes studies that nobody has made here. */
export function TestQuality() {
  // No assessment is named, so this gets at most a hundred questions, those with the lowest share
  // first.
  const { data = [] } = useQuestionFigures(useExamora().workspaceId)
  // `?? []` drops questions without a value, while a discrimination of 0 stays and counts in the
  // mean.
  const tells = data.flatMap(({ discrimination }) => discrimination ?? [])
  // Shares run from 0 to 1 and are turned round for display: 0.8 and 0.6 have a mean of 0.7, so
  // 30% was missed.
  const shares = data.flatMap(({ share }) => share ?? [])
  return (
    <Card className="flex flex-col gap-3">
      <h2 className="font-medium">Psychometric quality</h2>
      <FigureRow>
        <Figure
          label="Discrimination"
          value={tells.length ? mean(tells).toFixed(2) : 'No data'}
          detail="How well questions tell strong from weak, up to 1"
        />
        <Figure
          label="Difficulty"
          value={shares.length ? `${Math.round(100 * (1 - mean(shares)))}%` : 'No data'}
          detail="Points that people missed"
        />
        <Figure label="Reliability" value="No data" detail="Takes the same people twice" />
        <Figure label="Validity" value="No data" detail="Takes how they did at work later" />
        <Figure label="Fairness" value="No data" detail="Takes facts that nobody asks for" />
      </FigureRow>
    </Card>
  )
}
