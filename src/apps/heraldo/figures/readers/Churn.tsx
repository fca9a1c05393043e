/*
 * Shows how many readers stand at each level of risk, gives advice drawn from those numbers, and
 * lists the readers themselves. The counts and the advice come from the counted audience, whereas
 * RankedList loads its own pages, ranked by risk. The level chosen in the control is the one piece
 * of state and narrows that list alone; figures and advice stay as they are.
 */
import { useState } from 'react'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { adviceOf } from '#lib/advice.ts'
import { percent } from '#lib/marketing/rates.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useAudienceFigures } from '../parts/figureQueries.ts'
import { count } from '../parts/pieces.tsx'
import { AudienceView } from './AudienceView.tsx'
import { RankedList } from './RankedList.tsx'
import { rankedColumns as columns } from './rankedColumns.tsx'

const shown = [columns.email, columns.risk, columns.habit, columns.seen, columns.days]
/**
 * One order for both the figures and the filter buttons. The const assertion turns the entries
 * into a union of literals, which is what lets labels be indexed by a level without a cast.
 */
const levels = ['critical', 'high', 'medium', 'low'] as const
const labels = { critical: 'Critical', high: 'High', medium: 'Medium', low: 'Low' }

/** Who is likely to stop reading, the likeliest first. */
export default function Churn() {
  const { query } = useAudienceFigures()
  // An empty string stands for the choice "All"; it is turned into undefined before it reaches
  // RankedList, so that no group is asked for.
  const [level, setLevel] = useState('')
  return (
    <AudienceView query={query}>
      {({ grades: { readers, risks, silent } }) => {
        // Both the whole set of risks and a single level may be absent, and either counts as 0.
        // The first advice needs more than 20%: with 200 readers, 40 critical ones are exactly 20%
        // and stay unmentioned, while 50 are 25% and bring the warning.
        const of = (each: (typeof levels)[number]) => risks?.[each] ?? 0
        return (
          <>
            {readers > 0 && (
              <FigureRow>
                {levels.map((each) => (
                  <Figure
                    key={each}
                    label={labels[each]}
                    value={count(of(each))}
                    detail={`${percent(of(each), readers)}%`}
                  />
                ))}
              </FigureRow>
            )}
            <AdviceList
              advice={adviceOf([
                [
                  percent(of('critical'), readers) > 20,
                  'warning',
                  undefined,
                  `${percent(of('critical'), readers)}% of your readers are about to be lost. Write to them with a reason to come back.`,
                ],
                [
                  of('high') > 0,
                  'info',
                  undefined,
                  `${count(of('high'))} readers are drifting away. A mail made for them costs less than finding new ones.`,
                ],
                [
                  readers > 0 && silent > 0,
                  'info',
                  undefined,
                  `${count(silent)} readers never opened anything so far.`,
                ],
              ])}
            />
            <SegmentedControl
              label="Risk"
              value={level}
              onValueChange={setLevel}
              options={[
                { value: '', label: 'All' },
                ...levels.map((value) => ({ value: value as string, label: labels[value] })),
              ]}
            />
            <RankedList by="risk" group={level || undefined} columns={shown} />
          </>
        )
      }}
    </AudienceView>
  )
}
