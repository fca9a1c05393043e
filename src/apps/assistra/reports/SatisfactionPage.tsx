/*
 * Shows how customers rated their solved tickets. One query brings all the figures ready made, and
 * the page lays them out as cards, a bar for each rating, a line by week and the latest comments.
 * Before the first survey has gone out, an explanation takes the place of all this. Surveys sent
 * and answers received are counted apart, so the page can be filled while there is no rating yet.
 */
import { Gauge, MessageSquare, Smile, Star } from 'lucide-react'
import { Link } from 'react-router'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { writeAxisDay } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { shadeOf } from '#core/ui/shades.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { HelpdeskStatCard } from '../parts/HelpdeskStatCard.tsx'
import { useHelpdesk } from '../records/desk.ts'
import { useCsatSurveys } from '../records/figures.ts'

/** Whether customers were content, and what they said. */
export default function SatisfactionPage() {
  // Decides what the empty page says: those who may manage the helpdesk get a link to the setup
  // page, others read that an admin has to switch surveys on.
  const { canManage } = useHelpdesk()
  // The page only reads, so it takes just the query from the hook; loading, failure and emptiness
  // are left to QueryView.
  const { metricsQuery } = useCsatSurveys()
  // Empty means that no survey was sent. With surveys but no answers, the average and the score
  // may be null and show a dash, and each bar falls back to 0 instead of dividing by zero; 3 of 12
  // answers fill a quarter of a bar. The distribution is turned round with toReversed, which makes
  // a copy: reversing in place would change the query's cached data and flip the order at every
  // render. The chart finds its values by the key Rating, so the renamed property and the series
  // key have to stay the same.
  return (
    <QueryView
      query={metricsQuery}
      failure="The surveys could not be loaded."
      isEmpty={({ totalSurveys }) => totalSurveys === 0}
      empty={
        <EmptyState
          icon={Smile}
          title="Nobody was asked yet"
          description={
            canManage ? (
              <>
                Customers get one short question after their ticket is solved, once you{' '}
                <Link to="/assistra/setup" className="text-primary underline">
                  switch surveys on
                </Link>
                .
              </>
            ) : (
              'Customers get one short question after their ticket is solved, once an admin switches surveys on.'
            )
          }
        />
      }
    >
      {({
        totalSurveys,
        totalResponses,
        responseRate,
        avgRating,
        npsScore,
        ratingDistribution,
        recentFeedback,
        trendByWeek,
      }) => (
        <>
          <div className="grid grid-cols-[repeat(auto-fit,minmax(12rem,1fr))] gap-3">
            <HelpdeskStatCard
              icon={Star}
              label="Average rating"
              value={avgRating ?? '—'}
              sub="Of 5"
              color={shadeOf('orange')}
            />
            <HelpdeskStatCard
              icon={Gauge}
              label="Score"
              value={npsScore ?? '—'}
              sub="Content less discontent, from -100 to 100"
              color={shadeOf('purple')}
            />
            <HelpdeskStatCard
              icon={MessageSquare}
              label="Answers"
              value={`${responseRate}%`}
              sub={`${totalResponses} of ${totalSurveys} surveys`}
              color={shadeOf('blue')}
            />
          </div>
          <div className="grid grid-cols-1 gap-3 lg:grid-cols-2">
            <Card className="flex flex-col gap-3">
              <h2 className="font-medium">Ratings</h2>
              {ratingDistribution.toReversed().map(({ rating, count }) => (
                <div key={rating} className="flex items-center gap-3 tabular-nums">
                  <span className="flex w-8 items-center gap-1">
                    {rating}
                    <Star aria-label="stars" className="size-3.5 text-warning" />
                  </span>
                  <Bar
                    fraction={totalResponses ? count / totalResponses : 0}
                    className="h-2 flex-1"
                  />
                  <span className="w-10 text-right">{count}</span>
                </div>
              ))}
            </Card>
            <ChartCard
              title="Average by week"
              kind="line"
              data={trendByWeek.map(({ week, avgRating: average }) => ({
                week: writeAxisDay(week),
                Rating: average,
              }))}
              xKey="week"
              series={[{ key: 'Rating' }]}
              hideLegend
            />
          </div>
          <Card className="flex flex-col gap-3">
            <h2 className="font-medium">What customers said</h2>
            {recentFeedback.length === 0 && (
              <p className="text-muted-foreground">Nobody left a word yet.</p>
            )}
            <ul className="flex flex-col divide-y">
              {recentFeedback.map(({ rating, comment, submitted_at, contact_name }) => (
                <li key={submitted_at + comment} className="py-2">
                  <p className="flex items-center gap-2 text-muted-foreground text-xs">
                    <span className="flex items-center gap-1 font-medium text-foreground">
                      {rating}
                      <Star aria-label="stars" className="size-3.5 text-warning" />
                    </span>
                    {contact_name ?? 'Someone'} · {timeAgo(submitted_at, new Date())}
                  </p>
                  <p dir="auto" className="wrap-anywhere whitespace-pre-wrap">
                    {comment}
                  </p>
                </li>
              ))}
            </ul>
          </Card>
        </>
      )}
    </QueryView>
  )
}
