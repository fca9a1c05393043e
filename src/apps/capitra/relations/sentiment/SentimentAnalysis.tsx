/*
 * Scores each open investor from their log and shows the result twice: as cards for up to six with
 * recent signals, and as a table of all of them. The log comes from useLogWithVisits, so opened
 * documents count beside letters and meetings. sentimentOf turns each log into a score, a
 * temperature, a trend and signals; the component sorts these by score, and columnsFor builds the
 * table around the same list. Opening a row selects that investor in the shared fundraise state.
 */
import { Minus, TrendingDown, TrendingUp } from 'lucide-react'
import { useMemo } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { looksOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { hues } from '../../parts/styles.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { investorColumn } from '../investorColumn.tsx'
import { NoInvestors } from '../NoInvestors.tsx'
import { type InvestorSentiment, sentimentOf, totalEngagement } from './investorSentiment.ts'
import { useLogWithVisits } from './useLogWithVisits.ts'

/**
 * One look for each temperature sentimentOf can give; the limits between them (75, 55 and 35
 * points) stand there, not here.
 */
const temperatures = looksOf<InvestorSentiment['temperature']>({
  hot: { label: 'Hot', hue: 'red' },
  warm: { label: 'Warm', hue: 'amber' },
  neutral: { label: 'Neutral', hue: 'slate' },
  cool: { label: 'Cool', hue: 'sky' },
})
/**
 * `as const` keeps each entry a tuple of icon, color and label, so that a card can take it apart
 * with the right types.
 */
const trends = {
  up: [TrendingUp, hues.emerald.color, 'Rising'],
  stable: [Minus, 'text-muted-foreground', 'Stable'],
  down: [TrendingDown, hues.rose.color, 'Falling'],
} as const

/** How each investor is leaning, and what moved them. */
export default function SentimentAnalysis() {
  const { openInvestors, now, setSelectedInvestorId } = useFundraiseState()
  const logOf = useLogWithVisits()
  const { shortDay } = useNotation()
  // The map makes a new array, so sorting in place leaves openInvestors as it was. The highest
  // score comes first, and both the cards and the rows handed to the table start from this order.
  const sentiments = useMemo(
    () =>
      openInvestors
        .map((investor) => sentimentOf(investor, logOf(investor.id), now))
        .sort((a, b) => b.score - a.score),
    [openInvestors, logOf, now],
  )
  // Stands before the early return because hooks must run in the same order on each render. An
  // empty list does no harm there: the largest total then falls back to 1.
  const columns = useMemo(() => columnsFor(sentiments), [sentiments])
  if (sentiments.length === 0) {
    return (
      <NoInvestors>How each investor is leaning is read from what happens with them.</NoInvestors>
    )
  }
  // Filtering keeps the order by score, so these are the six highest scores among those with a
  // signal in the last eight weeks, not the six latest changes. Somebody without signals still has
  // a row in the table.
  const moved = sentiments.filter(({ signals }) => signals.length > 0).slice(0, 6)
  return (
    <>
      {moved.length > 0 && (
        <ul className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
          {moved.map(({ investor, score, temperature, trend, signals }) => {
            // The label goes to the icon as its aria-label, since the direction is not written out
            // beside the score. Further down a card takes the first three signals, which are the
            // newest because sentimentOf keeps the order of the log.
            const [Icon, color, label] = trends[trend]
            return (
              <li key={investor.id}>
                <Panel
                  className="h-full"
                  title={investor.name}
                  aside={
                    <span className="flex items-center gap-2">
                      <LookBadge look={temperatures[temperature]} />
                      <span className="font-semibold tabular-nums">{score}</span>
                      <Icon aria-label={label} className={cn('size-4', color)} />
                    </span>
                  }
                >
                  <ul className="flex flex-col gap-1.5">
                    {signals.slice(0, 3).map(({ id, date, event, impact, type }) => (
                      <li key={id} className="flex items-baseline gap-2">
                        <span className="w-12 shrink-0 text-muted-foreground text-xs">
                          {shortDay(date)}
                        </span>
                        <span className="min-w-0 flex-1 truncate">{event}</span>
                        <span
                          className={cn(
                            'tabular-nums',
                            type === 'positive' && hues.emerald.color,
                            type === 'negative' && hues.rose.color,
                          )}
                        >
                          {impact > 0 && '+'}
                          {impact}
                        </span>
                      </li>
                    ))}
                  </ul>
                </Panel>
              </li>
            )
          })}
        </ul>
      )}
      <Section title="Engagement by kind">
        <DataTable
          label="Engagement"
          columns={columns}
          rows={sentiments}
          rowId={({ investor }) => investor.id}
          onOpen={({ investor }) => setSelectedInvestorId(investor.id)}
          empty={null}
        />
      </Section>
    </>
  )
}

/**
 * Needs the whole list and not one row, because the bar under Total is drawn in proportion to the
 * largest total.
 */
function columnsFor(all: readonly InvestorSentiment[]): Column<InvestorSentiment>[] {
  // Against the most engaged of all, and not of those shown.
  const most = Math.max(1, ...all.map((one) => totalEngagement(one.engagementMetrics)))
  // `as const` keeps the keys literal, so engagementMetrics[key] is known to be a number. A key
  // added here becomes a column, but it has to exist in EngagementMetrics.
  const counts = [
    ['emails', 'E-mails'],
    ['meetings', 'Meetings'],
    ['calls', 'Calls'],
    ['vdrViews', 'Data room'],
    ['docsReviewed', 'Documents'],
  ] as const
  return [
    investorColumn(),
    {
      id: 'score',
      header: 'Score',
      width: 80,
      align: 'right',
      sort: ({ score }) => score,
      cell: ({ score }) => score,
    },
    ...counts.map(
      ([key, header]): Column<InvestorSentiment> => ({
        id: key,
        header,
        width: 100,
        align: 'right',
        sort: ({ engagementMetrics }) => engagementMetrics[key],
        cell: ({ engagementMetrics }) => engagementMetrics[key],
      }),
    ),
    {
      id: 'total',
      header: 'Total',
      width: 130,
      sort: ({ engagementMetrics }) => totalEngagement(engagementMetrics),
      cell: ({ engagementMetrics }) => {
        // With totals of 20 and 5 the bars get the fractions 1 and 0.25. If nobody has any
        // engagement, `most` is 1 and each fraction is 0 instead of a division by zero.
        const total = totalEngagement(engagementMetrics)
        return (
          <span className="flex items-center gap-2">
            <span className="w-6 text-right font-semibold tabular-nums">{total}</span>
            <Bar fraction={total / most} color="#10b981" />
          </span>
        )
      },
    },
  ]
}
