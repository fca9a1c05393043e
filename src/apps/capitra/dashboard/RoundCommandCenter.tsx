/*
 * Gathers the state of the round on one screen: key figures, alerts, engagement tiles, the week's
 * activity, follow-ups and the funnel. Vitals are computed from the fundraising state and feed the
 * figures, the tiles and the week chart, and while the round runs they feed the alerts too.
 * Clicking a tile, or an alert that concerns an investor, writes the selected investor back to
 * that shared state. The follow-up and funnel cards receive no props from here.
 */
import { CircleAlert, CircleCheck, TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import {
  computeRoundVitals,
  type Engagement,
  neverContacted,
  type RoundAlert,
  roundAlerts,
} from '#lib/fundraising/vitals.ts'
import { plural } from '#lib/text.ts'
import { StageBadge, WarmthDot } from '../parts/marks.tsx'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { NoInvestors } from '../relations/NoInvestors.tsx'
import { PipelineFunnelCard } from './PipelineFunnelCard.tsx'
import { UpcomingFollowUps } from './UpcomingFollowUps.tsx'

/**
 * Caps the engagement tiles. The panel mentions the cap only when there are more entries than
 * this, so exactly 24 show no note.
 */
const mostTiles = 24

/** The round's vital signs in one place. */
export default function RoundCommandCenter() {
  const state = useFundraiseState()
  const { activeRound, openInvestors, activities, now, lastMoment, investorCount } = state
  const { short, money } = useMoney()
  const { figure } = useNotation()
  // Recomputed only when the round, the open investors, the activities or `lastMoment` changes.
  // The alerts below are worked out on each render and use `now` instead.
  const vitals = useMemo(
    () => computeRoundVitals(activeRound, openInvestors, activities, lastMoment),
    [activeRound, openInvestors, activities, lastMoment],
  )
  // Switches the alerts to a reduced input: nothing remaining, no deadline, and only open
  // investors whose committed amount is neither missing nor zero. It also replaces the days left
  // with a dash.
  const isOver = activeRound.status === 'closed'
  // After the close only the money that was promised is waited for.
  const alerts = isOver
    ? roundAlerts(
        { remaining: 0, daysRemaining: undefined },
        openInvestors.filter(({ committedAmount }) => committedAmount),
        now,
        activeRound.currency,
      )
    : roundAlerts(vitals, openInvestors, now, activeRound.currency)
  // Scales the week's columns, with 1 as the floor so that a week without activity doesn't divide
  // by zero. If the busiest day has 4 activities, it stands 52px high and a day with 1 stands
  // 13px; a day with none keeps a 3px stub.
  const busiest = Math.max(1, ...vitals.weekDays.map(({ count }) => count))
  // Has to come after the hooks above, since React needs them called in the same order on each
  // render. It tests the count of investors, not the open ones, so a round whose investors are all
  // settled still gets the full view.
  if (investorCount === 0) {
    return <NoInvestors>What needs you now, and how the round stands, appears here.</NoInvestors>
  }
  // A dash stands for a figure that can't be given: days left without a deadline or after the
  // close, and the daily rate before a day has passed. Zero days left is still shown as a number.
  // Alerts are keyed by text and detail together, so that pair has to be unique within the list.
  return (
    <>
      <FigureRow>
        <Figure
          label="Committed"
          value={short(vitals.committed)}
          exact={money(vitals.committed)}
          detail={`${Math.round(vitals.progressPct)}% of the target`}
        />
        <Figure
          label="Wired"
          value={short(vitals.wired)}
          exact={money(vitals.wired)}
          detail={`${Math.round(vitals.wiredPct)}% of the target`}
        />
        <Figure
          label="Days left"
          value={isOver || vitals.daysRemaining === undefined ? '—' : figure(vitals.daysRemaining)}
          detail={`${figure(Math.max(0, vitals.daysElapsed))} gone`}
        />
        <Figure
          label="Reached a meeting"
          value={`${vitals.conversionToMeeting}%`}
          detail={`${vitals.conversionToTermSheet}% a term sheet`}
        />
        <Figure
          label="Committed per day"
          value={vitals.daysElapsed > 0 ? short(vitals.burnRate) : '—'}
          detail="since the round began"
        />
      </FigureRow>
      <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-5">
        <div className="flex flex-col gap-4 @3xl/view:col-span-3">
          <Panel title="Needs you now">
            <ul className="flex flex-col gap-1.5">
              {alerts.map((alert) => (
                <AlertRow key={`${alert.text} ${alert.detail}`} alert={alert} />
              ))}
            </ul>
          </Panel>
          <Panel
            title="Engagement"
            aside={
              <span className="text-muted-foreground text-xs">
                {vitals.engagementData.length > mostTiles && `The first ${mostTiles}`}
              </span>
            }
          >
            <ul className="grid grid-cols-[repeat(auto-fill,minmax(10.5rem,1fr))] gap-2">
              {vitals.engagementData.slice(0, mostTiles).map((entry) => (
                <HeatTile key={entry.investor.id} entry={entry} />
              ))}
            </ul>
          </Panel>
        </div>
        <div className="flex flex-col gap-4 @3xl/view:col-span-2">
          <Panel
            title={`This week: ${plural(vitals.recentActivities.length, 'activity', 'activities')}`}
          >
            <ol className="flex h-24 items-end gap-2">
              {vitals.weekDays.map(({ label, date, count }) => (
                <li key={date} className="flex flex-1 flex-col items-center gap-1">
                  <span className="text-muted-foreground text-xs tabular-nums">{count || ''}</span>
                  <span
                    aria-hidden
                    className={cn('w-full rounded-sm', count ? 'bg-primary' : 'bg-accent')}
                    style={{ height: `${Math.max(3, (count / busiest) * 52)}px` }}
                  />
                  <span className="text-muted-foreground text-xs">{label}</span>
                </li>
              ))}
            </ol>
          </Panel>
          <UpcomingFollowUps />
          <PipelineFunnelCard />
        </div>
      </div>
    </>
  )
}

/**
 * Indexed directly by an alert's tone, without a fallback, so a new tone needs an entry here
 * before AlertRow can render it. Information shares its colours and check mark with success.
 */
const alertLooks = {
  critical: {
    icon: CircleAlert,
    look: 'border-destructive/30 bg-destructive-tint text-destructive',
  },
  warning: { icon: TriangleAlert, look: 'border-warning/30 bg-warning-tint text-warning' },
  info: { icon: CircleCheck, look: 'border-success/30 bg-success-tint text-success' },
}

function AlertRow({ alert: { tone, text, detail, investorId } }: { alert: RoundAlert }) {
  const { setSelectedInvestorId } = useFundraiseState()
  const { icon: Icon, look } = alertLooks[tone]
  // The button's `after` layer stretches over the nearest positioned ancestor, which makes the
  // whole row clickable. Without `relative` on this item it would spread beyond the row. Alerts
  // without an investor get plain text, as there is nothing to open.
  return (
    <li className={cn('relative flex items-start gap-2 rounded-md border px-3 py-2', look)}>
      <Icon aria-hidden className="mt-0.5 size-4 shrink-0" />
      <div className="min-w-0">
        {investorId ? (
          <button
            type="button"
            className="text-left font-medium after:absolute after:inset-0"
            onClick={() => setSelectedInvestorId(investorId)}
          >
            {text}
          </button>
        ) : (
          <p className="font-medium">{text}</p>
        )}
        <p className="text-muted-foreground text-xs">{detail}</p>
      </div>
    </li>
  )
}

/**
 * Colours the percentage by heat: 60 and up is success, 30 to 59 warning, anything lower
 * destructive. HeatTile repeats both thresholds for its top border, so a change here must be made
 * there as well, or border and figure will disagree.
 */
const inkOf = (heat: number) =>
  heat >= 60 ? 'text-success' : heat >= 30 ? 'text-warning' : 'text-destructive'

function HeatTile({ entry }: { entry: Engagement }) {
  const { setSelectedInvestorId } = useFundraiseState()
  const { investor, daysSince, activityCount, heat } = entry
  // `neverContacted` is a marker value, not a real number of days, so it must be checked before
  // the text is built. Otherwise a value of 3 reads "3d ago". The tooltip reuses this text in
  // lower case, within a sentence.
  const silence = daysSince === neverContacted ? 'Never contacted' : `${daysSince}d ago`
  return (
    <li>
      <button
        type="button"
        title={`${investor.name} — ${activityCount} activities, last contact ${silence.toLowerCase()}`}
        onClick={() => setSelectedInvestorId(investor.id)}
        className={cn(
          'flex w-full flex-col gap-1 rounded-md border border-t-2 px-2.5 py-2 text-left hover:bg-accent/60',
          heat >= 60
            ? 'border-t-success'
            : heat >= 30
              ? 'border-t-warning'
              : 'border-t-destructive',
        )}
      >
        <span className="flex w-full items-center gap-1.5">
          <span className="min-w-0 flex-1 truncate font-medium">{investor.name}</span>
          <WarmthDot warmth={investor.warmth} />
        </span>
        <span className="w-full truncate text-muted-foreground text-xs">{investor.firm}</span>
        <StageBadge stage={investor.stage} className="self-start" />
        <span className="flex w-full justify-between text-xs tabular-nums">
          <span className="text-muted-foreground">{silence}</span>
          <span className={inkOf(heat)}>{heat}%</span>
        </span>
      </button>
    </li>
  )
}
