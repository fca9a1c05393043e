/*
 * Puts a mailbox's statistics on one page in two independent blocks: mail figures for a chosen
 * period, and health scores with tips, rings and streaks. Each block has its own query and its own
 * QueryView, so one can fail or load while the other is already shown. Demo mode replaces both
 * results with samples of the same shape, and the markup below doesn't need to tell them apart.
 * Changing the period affects the figures alone.
 */
import { useQuery } from '@tanstack/react-query'
import { Flame, Inbox, Send, Timer } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Sparkline } from '#core/ui/Sparkline.tsx'
import { addDays, localToday } from '#lib/day.ts'
import { demoFigures, demoHealth, sample } from '../demo/demoFigures.ts'
import { NeedsMailbox } from '../parts/NeedsMailbox.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { ActivityHeatmap } from './ActivityHeatmap.tsx'
import { figuresQuery, healthQuery } from './figures.ts'
import { bandOf } from './InboxHealthBadge.tsx'
import { FocusCard, ProgressCard } from './Progress.tsx'
import { TodayCard } from './TodayCard.tsx'

/**
 * Monday comes first because countAt finds a weekday by row + 1, so position 0 answers to weekday
 * 1 and position 6 to weekday 7. Reordering the list would put counts under the wrong names.
 */
const weekdays = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
/**
 * Kept as text because the segmented control's values are strings; Number turns them into days
 * where a count is needed. The const assertion makes the state accept just these three.
 */
const periods = ['7', '30', '90'] as const

/** Those without mail among them. */
const lastDays = (count: number) =>
  Array.from({ length: count }, (_, at) => addDays(localToday(), at + 1 - count))

/** Without a tip, a mailbox may still be in no great shape. */
const isMeant =
  (overall: number) =>
  ({ id }: { id: string }) =>
    id !== 'tip-zen' || overall >= 80

/**
 * The list holds only triples of weekday, hour and count, and need not cover every hour, so a cell
 * without one counts as 0. Weekdays start at 1 and rows at 0: the triple [1, 9, 4] is found for
 * row 0, column 9 and gives 4. Should an hour appear twice, the first entry wins and the counts
 * are not added up.
 */
const countAt = (hours: readonly [number, number, number][], row: number, column: number) =>
  hours.find(([weekday, hour]) => weekday === row + 1 && hour === column)?.[2] ?? 0

/** What a mailbox did, in figures of its own mail. */
export default function MailAnalytics() {
  const { t } = useMailLocale()
  const { accountId, isOwn, demoMode } = useMailAccounts()
  const [period, setPeriod] = useState<(typeof periods)[number]>('7')
  const none = t('analytics.none')
  // Both queries take this, so an account that isn't the user's own reaches them as null.
  const own = isOwn ? accountId : null
  // The period is part of what is asked for, so another choice brings its own result.
  // ActivityHeatmap, though drawn inside this block, asks for its 90 days by itself.
  const stored = useQuery(figuresQuery(own, Number(period)))
  const storedHealth = useQuery(healthQuery(own))
  // QueryView expects a query result and not bare data, so sample wraps the demo figures to fit.
  const figures = demoMode ? sample(demoFigures(Number(period))) : stored
  const health = demoMode ? sample(demoHealth()) : storedHealth
  // Has to come after all the hooks above, as leaving earlier would change how many of them run
  // between renders.
  if (!isOwn && !demoMode) return <NeedsMailbox />
  // lastDays(7) runs from today minus 6 (at 0: 0 + 1 - 7) to today, and a day without an entry in
  // the map is drawn as two zeros, so the chart has no gaps. Its labels drop the year from the
  // day. A missing answer time is passed as 0 but written as a dash. Rings divide a score by 100,
  // so 75 fills three quarters. A change of 0 or none is left out, and tip-zen is dropped while
  // the overall score is under 80.
  return (
    <div className="grid min-h-0 flex-1 auto-rows-max grid-cols-[minmax(0,1fr)] gap-4 overflow-y-auto p-6">
      <TodayCard />
      <SegmentedControl
        label={t('analytics.period')}
        value={period}
        onValueChange={setPeriod}
        options={periods.map((value) => ({ value, label: t('analytics.days', { count: value }) }))}
      />
      <QueryView query={figures} failure={t('analytics.failed')}>
        {({ sent, received, answerHours, days, hours }) => (
          <>
            <div className="grid gap-4 sm:grid-cols-3">
              <KpiCard icon={Send} label={t('analytics.sent')} value={sent} emptyHint={none} />
              <KpiCard
                icon={Inbox}
                label={t('analytics.received')}
                value={received}
                emptyHint={none}
              />
              <KpiCard
                icon={Timer}
                label={t('analytics.answerTime')}
                value={answerHours ?? 0}
                formattedValue={answerHours === null ? '—' : `${answerHours.toFixed(1)} h`}
                exact
                emptyHint={none}
              />
            </div>
            <ChartCard
              title={t('analytics.perDay')}
              kind="bar"
              xKey="name"
              data={lastDays(Number(period)).map((day) => ({
                name: day.slice(5),
                ...(days.get(day) ?? { received: 0, sent: 0 }),
              }))}
              series={[
                { key: 'received', label: t('analytics.received') },
                { key: 'sent', label: t('analytics.sent') },
              ]}
            />
            <ActivityHeatmap />
            <Card className="overflow-x-auto p-4">
              <h2 className="mb-2 font-medium">{t('analytics.hours')}</h2>
              <HeatGrid
                label={t('analytics.hours')}
                columns={Array.from({ length: 24 }, (_, hour) => String(hour))}
                rows={weekdays.map((label, row) => ({
                  label,
                  values: Array.from({ length: 24 }, (_, column) => countAt(hours, row, column)),
                }))}
                describe={(row, column) =>
                  `${weekdays[row]} ${column}:00: ${countAt(hours, row, column)}`
                }
              />
            </Card>
            {hours.length > 0 && <FocusCard hours={hours} />}
          </>
        )}
      </QueryView>
      <QueryView query={health} failure={t('analytics.failed')}>
        {({ overall, categories, tips, scores, stats, rings, streaks }) => (
          <>
            <Card className="grid gap-4 p-4 md:grid-cols-[auto_1fr]">
              <h2 className="font-medium md:col-span-2">{t('productivity.heading')}</h2>
              <div className="grid content-center gap-4">
                <div className="flex flex-wrap justify-center gap-4">
                  {rings.map(({ id, score }) => (
                    <span key={id} className="grid justify-items-center gap-1.5 text-xs">
                      <Ring
                        size={80}
                        strokeWidth={4}
                        fraction={score / 100}
                        color={`var(--${bandOf(score)})`}
                        label={`${t(`health.${id}`)}: ${score}`}
                      >
                        <span className="font-semibold text-xl tabular-nums">{score}</span>
                      </Ring>
                      {t(`health.${id}`)}
                    </span>
                  ))}
                </div>
                <ul className="grid grid-cols-3 gap-2 text-center text-xs empty:hidden">
                  {streaks.map(({ id, current, best }) => (
                    <li key={id} className="rounded-md border px-2 py-1.5">
                      <Flame aria-hidden className="mx-auto size-4 text-warning" />
                      <span className="block font-semibold text-base tabular-nums">{current}</span>
                      {t(`productivity.streak.${id}`)}
                      <span className="block text-muted-foreground">
                        {t('productivity.best', { count: best })}
                      </span>
                    </li>
                  ))}
                </ul>
              </div>
              <div className="grid gap-2">
                {categories.map(({ id, score, description, change }) => (
                  <p key={id} className="flex items-center gap-2">
                    <span className="w-8 text-end tabular-nums">{score}</span>
                    <span className="w-28">{t(`health.${id}`)}</span>
                    <span className="text-muted-foreground">{description}</span>
                    {change ? (
                      <span
                        dir="ltr"
                        className={change > 0 ? 'text-success text-xs' : 'text-destructive text-xs'}
                      >
                        {change > 0 ? `+${change}` : change}
                      </span>
                    ) : null}
                  </p>
                ))}
                {scores.length > 1 && (
                  <p className="flex items-center gap-2 text-muted-foreground">
                    <Sparkline data={scores} />
                    {stats.streakDays > 1 && t('health.streak', { count: stats.streakDays })}
                  </p>
                )}
                <ul className="grid gap-1 border-t pt-2 empty:hidden">
                  {tips.filter(isMeant(overall)).map(({ id, text, impact }) => (
                    <li key={id} className="flex items-center gap-2">
                      <Badge tone={impact === 'high' ? 'warning' : 'neutral'}>
                        {t(`health.impact.${impact}`)}
                      </Badge>
                      {text}
                    </li>
                  ))}
                </ul>
              </div>
            </Card>
            <ProgressCard stats={stats} />
          </>
        )}
      </QueryView>
    </div>
  )
}
