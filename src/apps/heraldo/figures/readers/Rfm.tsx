/*
 * Sorts readers into segments and shows each as a card that can be pressed, between advice on the
 * segments and two bar lists of when and how much people read. The cards, the advice and the bars
 * come from the counted audience. Pressing a card sets the chosen segment, which goes as the group
 * to RankedList at the end; the list loads its readers itself and starts at its first page when
 * the group changes.
 */
import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { percent } from '#lib/marketing/rates.ts'
import type { Segment } from '#lib/marketing/readerFigures.ts'
import { sum } from '#lib/number.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useAudienceFigures } from '../parts/figureQueries.ts'
import { BarList, count } from '../parts/pieces.tsx'
import { AudienceView } from './AudienceView.tsx'
import { RankedList } from './RankedList.tsx'
import { rankedColumns as columns } from './rankedColumns.tsx'
import { rfmInsights, rfmSegments } from './readerRules.ts'

const shown = [columns.email, columns.segment, columns.frequency, columns.seen, columns.score]
/**
 * Labels are matched to the counts in grades.recency by position alone. Their number and order
 * must follow how those counts were made, or bars would carry the wrong label without any error.
 */
const recency = ['0-7d', '8-14d', '15-30d', '31-60d', '60d+']
/**
 * Tied by position to grades.frequency in the same way; a count that is missing there is drawn as
 * 0.
 */
const frequency = ['0', '1-2', '3-5', '6-10', '10+']

/** Readers in seven kinds, by how lately, how often and how keenly they read. */
export default function Rfm() {
  const { query } = useAudienceFigures()
  // Undefined means that no segment is chosen, and the list below then isn't narrowed to a group.
  const [chosen, setChosen] = useState<string>()
  return (
    <AudienceView query={query}>
      {({ segments, grades }) => {
        // The sum over the segments serves as the base for their shares, and at 0 the two bar
        // lists are left out.
        const total = sum(segments.map((segment) => segment.count))
        return (
          <>
            <AdviceList advice={rfmInsights(segments)} />
            <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,13rem),1fr))] gap-3">
              {(Object.keys(rfmSegments) as Segment[]).flatMap((key) => {
                // The cards follow the order of rfmSegments, not that of the data. A segment that
                // wasn't counted returns an empty array, which flatMap drops, so it leaves no gap
                // in the grid.
                const segment = segments.find((each) => each.segment === key)
                if (!segment) return []
                const { label, color } = rfmSegments[key]
                // A share in percent: 30 readers out of 120 give 25. The bar wants a fraction, so
                // it is divided by 100 there and becomes 0.25.
                const pct = percent(segment.count, total)
                // The card works as a switch: a second press on the chosen one clears the choice
                // and brings back the whole list. The state is told to screen readers by
                // aria-pressed and to the eye by the border.
                return (
                  <li key={key}>
                    <button
                      type="button"
                      aria-pressed={chosen === key}
                      onClick={() => setChosen(chosen === key ? undefined : key)}
                      className="w-full rounded-lg text-left"
                    >
                      <Card interactive className={cn(chosen === key && 'border-primary')}>
                        <p className="flex justify-between gap-2">
                          <span className="font-medium">{label}</span>
                          <span className="tabular-nums">{count(segment.count)}</span>
                        </p>
                        <p className="mb-2 text-muted-foreground text-xs">{pct}% of total</p>
                        <Bar fraction={pct / 100} color={color} />
                        <p className="mt-2 text-muted-foreground text-xs tabular-nums">
                          {segment.recency}d ago · {segment.frequency} read · score{' '}
                          {segment.engagement}
                        </p>
                      </Card>
                    </button>
                  </li>
                )
              })}
            </ul>
            {total > 0 && (
              <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
                <BarList
                  title="Last read"
                  items={recency.map((label, i) => ({
                    id: label,
                    label,
                    value: grades.recency[i] ?? 0,
                  }))}
                />
                <BarList
                  title="Mails read in 90 days"
                  items={frequency.map((label, i) => ({
                    id: label,
                    label,
                    value: grades.frequency[i] ?? 0,
                  }))}
                />
              </div>
            )}
            <RankedList by="frequency" group={chosen} columns={shown} />
          </>
        )
      }}
    </AudienceView>
  )
}
