/*
 * Shows how engaged a workspace's readers are: the average and median score, the number graded D
 * or F, advice drawn from the same numbers, and a list of readers ranked by score. AudienceView
 * hands over the loaded figures. The picked grade is held here and narrows the ranked list only;
 * the figures and the advice keep covering the whole audience.
 */
import { useState } from 'react'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useAudienceFigures } from '../parts/figureQueries.ts'
import { count } from '../parts/pieces.tsx'
import { AudienceView } from './AudienceView.tsx'
import { RankedList } from './RankedList.tsx'
import { rankedColumns as columns } from './rankedColumns.tsx'
import { engagementInsights } from './readerRules.ts'

/**
 * Columns stand in the order in which they are listed. `numbers` is an array of three columns,
 * hence the spread.
 */
const shown = [
  columns.email,
  columns.score,
  ...columns.numbers,
  columns.parts,
  columns.trend,
  columns.seen,
]
/**
 * A falsy value gets the label "All", and below a falsy grade is passed on as undefined, so that
 * no group is asked for.
 */
const grades = ['', 'A', 'B', 'C', 'D', 'F'].map((value) => ({ value, label: value || 'All' }))

/** Who reads, and who is drifting away. */
export default function Scoring() {
  const { query } = useAudienceFigures()
  const [grade, setGrade] = useState('')
  return (
    <AudienceView query={query}>
      {({ grades: { average, median, readers, grades: spread } }) => (
        <>
          {readers > 0 && (
            <FigureRow>
              <Figure label="Average" value={average} />
              <Figure label="Median" value={median} />
              <Figure
                label="At risk"
                value={count((spread?.D ?? 0) + (spread?.F ?? 0))}
                detail="Grades D and F"
              />
            </FigureRow>
          )}
          <AdviceList
            advice={engagementInsights({ average: average ?? 0, readers, grades: spread ?? {} })}
          />
          <SegmentedControl label="Grade" value={grade} onValueChange={setGrade} options={grades} />
          <RankedList by="score" group={grade || undefined} columns={shown} />
        </>
      )}
    </AudienceView>
  )
}
