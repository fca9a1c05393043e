/*
 * Draws the start page of the CRM: key figures, deals about to close, the pipeline by stage, deals
 * gone quiet, activities and goals. CrmView stands in front and calls for the loaded part, which
 * takes the records from the CRM hook and has morningOf turn them into one object of figures. The
 * sections below mostly read from that object; the goals fetch and compute their own. Section,
 * Quiet and Closing are the small building blocks of the page.
 */
import {
  CalendarPlus,
  CircleCheck,
  Clock,
  HeartPulse,
  TrendingUp,
  Trophy,
  UserPlus,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { counted, writeFigure, writeInWords } from '#core/ui/notation.ts'
import { type Day, localToday } from '#lib/day.ts'
import { type Activity, type AmountOf, type Deal, type Stage, sumOf } from '#lib/deals/deal.ts'
import { findStaleDeals } from '#lib/deals/duplicates.ts'
import { computePipelineMetrics } from '#lib/deals/metrics.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { ActivityRows } from '../parts/ActivityRows.tsx'
import { CrmView } from '../parts/CrmView.tsx'
import { DealRows } from '../parts/DealRows.tsx'
import { useDesk } from '../parts/desk.ts'
import { MissingRates } from '../parts/MissingRates.tsx'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { GoalList } from './GoalList.tsx'

const longDay = { weekday: 'long', month: 'long', day: 'numeric' } as const

/** The figures of a day. */
const morningOf = rememberLast(
  (
    _today: Day,
    deals: readonly Deal[],
    stages: readonly Stage[],
    activities: readonly Activity[],
    rotDays: number,
    amountOf: AmountOf,
    zone: string,
  ) => {
    // The day is not read in here. It is an argument so that a new date counts as new input;
    // otherwise a page left open overnight could keep yesterday's figures, as the current time is
    // taken inside.
    const byId = new Map(deals.map((deal) => [deal.id, deal]))
    // Stage changes are not counted as activity. Activities of a deal that is not in the given
    // list are dropped, while those tied to no deal stay.
    const relevant = activities.filter(
      ({ dealId, type }) => type !== 'stage_change' && (!dealId || byId.has(dealId)),
    )
    // At most five are listed. The number on the "stale" badge is staleCount from the metrics, so
    // this cut does not limit it.
    const stale = findStaleDeals(deals, relevant, rotDays).slice(0, 5)
    // The stale entries are turned back into full deals by their id, since the rows need those; an
    // id without a deal is skipped.
    return {
      ...computePipelineMetrics(deals, stages, relevant, rotDays, amountOf, {
        now: new Date(),
        zone,
      }),
      quiet: stale.flatMap(({ id }) => byId.get(id) ?? []),
    }
  },
)

export default function Dashboard() {
  // The content is a function, so the loaded part is created only when CrmView calls it.
  return <CrmView needsActivities>{() => <LoadedDashboard />}</CrmView>
}

/** What a salesperson wants to know in the morning: what closes, what is due, and what has gone quiet. */
function LoadedDashboard() {
  const { pipelineDeals, stages, activities, settings, amountOf, zone, canEdit } = useCrm()
  const { ask } = useDesk()
  const { open } = useFrame()
  const money = useMoney()
  // Taken on each render and handed to morningOf, so the first render after midnight asks for the
  // new day.
  const today = localToday()
  // These are the deals of the pipeline, so activities of other deals fall out of the figures too.
  const data = morningOf(
    today,
    pipelineDeals,
    stages,
    activities,
    settings.dealRotDays,
    amountOf,
    zone,
  )

  // What is still to be done comes first.
  const isOpen = ({ completedAt }: Activity) => !completedAt
  // Two filters keep the given order within each half. It also decides what the limit of twelve
  // rows below cuts off: with 10 open and 5 done, all 10 open ones and 2 done ones are shown.
  const todays = [
    ...data.todaysActivities.filter(isOpen),
    ...data.todaysActivities.filter((each) => !isOpen(each)),
  ]
  const now = new Date()
  // The hour comes from the device's clock: 11:59 is still morning, 12:00 is afternoon and 17:00
  // is evening.
  const hour = now.getHours()
  const greeting = hour < 12 ? 'Good morning' : hour < 17 ? 'Good afternoon' : 'Good evening'
  // The bars of the funnel are measured against the largest stage. The 1 keeps the division below
  // from being by zero when all stages are worth nothing, and gives a usable number when there are
  // no stages.
  const widest = Math.max(1, ...data.stageDist.map(({ value }) => value))
  // The lower bounds belong to the better word: 80 is "Healthy", 79 and 50 are "Needs attention",
  // 49 is "At risk".
  const health =
    data.healthScore >= 80 ? 'Healthy' : data.healthScore >= 50 ? 'Needs attention' : 'At risk'
  // A sparkline of nothing but zeros is left out instead of drawn flat. In the funnel, values of
  // 200, 50 and 2 give bars of 100%, 25% and 6%: the last would be 1%, but a stage with deals
  // stays visible. A stage without deals gets a dashed outline and no width. "Closing Soon" has
  // one message for week and month together, since Closing draws nothing for an empty list.
  return (
    <div className="mx-auto flex w-full max-w-7xl flex-col gap-5">
      <header className="flex flex-wrap items-center gap-2">
        <div className="mr-auto">
          <h2 className="font-semibold text-xl">{greeting}</h2>
          <p className="text-muted-foreground">
            {writeInWords(now, longDay)} — {data.todaysActivities.length} activities today,{' '}
            {data.closingThisWeek.length} deals closing this week <MissingRates />
          </p>
        </div>
        {canEdit && (
          <div className="flex gap-2">
            <Button variant="outline" size="sm" onClick={() => ask({ kind: 'activity' })}>
              <CalendarPlus aria-hidden />
              Log Activity
            </Button>
            <Button variant="outline" size="sm" onClick={() => ask({ kind: 'contact' })}>
              <UserPlus aria-hidden />
              Add Contact
            </Button>
          </div>
        )}
      </header>

      <div className="grid grid-cols-1 gap-4 @xl/view:grid-cols-3">
        <KpiCard
          label="Open Pipeline"
          icon={TrendingUp}
          value={data.pipelineValue}
          formattedValue={money(data.pipelineValue)}
          subtitle={`${counted(data.open.length, 'deal')} · ${money(data.weightedValue)} weighted`}
          sparkData={data.sparklineData.some(Boolean) ? data.sparklineData : undefined}
          emptyHint="No open deals"
        />
        <KpiCard
          label="Won This Month"
          icon={Trophy}
          value={data.wonThisMonthValue}
          formattedValue={money(data.wonThisMonthValue)}
          subtitle={`${counted(data.wonThisMonth.length, 'deal')} · ${data.winRate}% win rate`}
          sparkData={data.wonSparkline.some(Boolean) ? data.wonSparkline : undefined}
          emptyHint="Nothing won yet"
        />
        <KpiCard
          label="Pipeline Health"
          icon={HeartPulse}
          // The card takes 0 for "nothing yet", which is not what it means here.
          value={data.healthScore || 0.1}
          exact
          formattedValue={`${data.healthScore}/100`}
          subtitle={
            <span className="flex flex-wrap items-center gap-1.5">
              {health}
              {data.staleCount > 0 && (
                <Badge tone="warning">{writeFigure(data.staleCount)} stale</Badge>
              )}
              {data.overdueCount > 0 && (
                <Badge tone="destructive">{writeFigure(data.overdueCount)} overdue</Badge>
              )}
              {data.staleCount + data.overdueCount === 0 && <Badge tone="success">All clear</Badge>}
            </span>
          }
        />
      </div>

      <div className="grid grid-cols-1 items-start gap-4 @2xl/view:grid-cols-5">
        <div className="flex flex-col gap-4 @2xl/view:col-span-3">
          <Section title="Closing Soon" action="View all" onAction={() => open('deals')}>
            {data.closingThisWeek.length + data.closingThisMonth.length === 0 ? (
              <Quiet
                title="No deals closing soon"
                text="Deals with close dates this week or month will appear here"
              />
            ) : (
              <>
                <Closing label="This Week" deals={data.closingThisWeek} most={4} isUrgent />
                <Closing label="This Month" deals={data.closingThisMonth} most={3} />
              </>
            )}
          </Section>
          <Section title="Pipeline Funnel" action="Pipeline" onAction={() => open('pipeline')}>
            <ul className="flex flex-col gap-2">
              {data.stageDist.map((stage) => (
                <li key={stage.id} className="grid grid-cols-[7rem_1fr_auto] items-center gap-3">
                  <span className="truncate">{stage.name}</span>
                  <span
                    className={cn(
                      'h-4 rounded-sm',
                      stage.count === 0 && 'border border-dashed bg-transparent',
                    )}
                    style={
                      stage.count
                        ? {
                            width: `${Math.max(6, (stage.value / widest) * 100)}%`,
                            background: `color-mix(in oklab, ${stage.color} 55%, var(--card))`,
                          }
                        : undefined
                    }
                  />
                  <span className="text-right text-muted-foreground text-xs tabular-nums">
                    {counted(stage.count, 'deal')} · {money(stage.value)}
                  </span>
                </li>
              ))}
            </ul>
          </Section>
          {data.quiet.length > 0 && (
            <Section title="Gone quiet">
              <DealRows deals={data.quiet} empty="" />
            </Section>
          )}
        </div>
        <div className="flex flex-col gap-4 @2xl/view:col-span-2">
          <Section title="Today" action="All activities" onAction={() => open('activities')}>
            {data.todaysActivities.length ? (
              <ActivityRows activities={todays.slice(0, 12)} empty="" hasDays={false} />
            ) : (
              <Quiet title="Nothing due today" text="Calls, meetings and tasks of the day." />
            )}
          </Section>
          {data.upcomingActivities.length > 0 && (
            <Section title="Next seven days">
              <ActivityRows activities={data.upcomingActivities} empty="" />
            </Section>
          )}
          <GoalList />
          {data.recentFeed.length > 0 && (
            <Section title="Lately">
              <ActivityRows activities={data.recentFeed} empty="" />
            </Section>
          )}
        </div>
      </div>
    </div>
  )
}

interface SectionProps {
  title: string
  /**
   * Text of the button in the header. Without it there is no button, and onAction has no effect.
   */
  action?: string
  onAction?: () => void
  children: ReactNode
}

/**
 * A card with a heading and, where there is somewhere to go, a button beside it.
 */
function Section({ title, action, onAction, children }: SectionProps) {
  return (
    <Card className="flex flex-col gap-3">
      <header className="flex items-center justify-between">
        <h3 className="font-medium">{title}</h3>
        {action && (
          <Button variant="ghost" size="sm" onClick={onAction}>
            {action}
          </Button>
        )}
      </header>
      {children}
    </Card>
  )
}

/**
 * Stands in for a list with nothing in it, so the section keeps its place on the page and says
 * what would appear there.
 */
const Quiet = ({ title, text }: { title: string; text: string }) => (
  <div className="flex items-center gap-3 py-2">
    <CircleCheck aria-hidden className="size-5 text-muted-foreground" />
    <div>
      <p>{title}</p>
      <p className="text-muted-foreground text-xs">{text}</p>
    </div>
  </div>
)

interface ClosingProps {
  label: string
  deals: readonly Deal[]
  /**
   * Limits the rows only, not the total above them.
   */
  most: number
  /**
   * Changes the tone of the badge and nothing else.
   */
  isUrgent?: boolean
}

/**
 * One group of closing deals under its badge, with their sum. The sum is taken over all deals
 * given, before the cut: six deals of 1,000 with a limit of four show 6,000 above four rows.
 */
function Closing({ label, deals, most, isUrgent }: ClosingProps) {
  const { amountOf } = useCrm()
  const money = useMoney()
  // Comes after the hooks, which React needs to be called in the same order on each render.
  if (deals.length === 0) return null
  return (
    <div className="flex flex-col gap-2">
      <p className="flex items-center gap-2 text-muted-foreground text-xs">
        <Badge tone={isUrgent ? 'warning' : 'neutral'}>
          <Clock aria-hidden className="size-3" />
          {label}
        </Badge>
        {money(sumOf(deals, amountOf))} total
      </p>
      <DealRows deals={deals.slice(0, most)} empty="" />
    </div>
  )
}
