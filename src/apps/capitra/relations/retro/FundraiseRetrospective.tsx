/*
 * Shows a raise in hindsight: headline figures, the times from first meeting to wire, a funnel by
 * stage and the register of lessons. The state from useFundraiseState runs through retroFunnel and
 * raiseTimes, and the markup mostly formats what they return. Figures and funnel need at least one
 * investor, while the lessons are shown even without one. The row with the fastest and slowest
 * investor appears only when somebody has both a wire date and the date of another stage.
 */
import { cn } from '#core/ui/cn.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { daysBetween } from '#lib/day.ts'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { NoteBox } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { impacts, lessons, RETRO_CATEGORIES } from './lessons.ts'
import { type FunnelStage, raiseTimes, retroFunnel } from './retroFunnel.ts'

/**
 * A missing average is shown as a dash, so that it can't be mistaken for zero days, which still
 * goes through counted.
 */
const inDays = (days: number | undefined) => (days === undefined ? '—' : counted(days, 'day'))

/** The raise in retrospect: where investors were lost and why, and what it taught. */
export default function FundraiseRetrospective() {
  const { investors, activities, activeRound, lastDay } = useFundraiseState()
  // The third argument changes who counts as lost. Once the round is closed, retroFunnel reports
  // nobody as waiting, so an investor who simply stayed at a stage counts as lost there.
  const funnel = retroFunnel(investors, lastDay, activeRound.status === 'closed')
  const times = raiseTimes(investors)
  // The funnel has a row for each stage even when nobody reached it, so the first row is there as
  // long as fundraiseStages isn't empty. The assertions on first below rest on that.
  const [first] = funnel
  // The duration runs from startDate to lastDay of the state, not to the present day. closedDate
  // only chooses the wording under it.
  const { startDate, closedDate } = activeRound
  // The strict comparison keeps the earlier stage on a tie: averages of 12, 20 and 20 days give
  // the second stage. If no average is above zero, the first row stays, and the figure checks
  // avgDays again to show a dash instead of its name.
  const slowest = funnel.reduce((most, row) => (row.avgDays > most.avgDays ? row : most), first!)
  // Counts the activities whose type is one of those given, so several types add up to one figure.
  const count = (...types: string[]) => activities.filter(({ type }) => types.includes(type)).length
  return (
    <>
      {investors.length > 0 && (
        <>
          <FigureRow>
            <Figure
              label="Duration"
              value={startDate ? counted(daysBetween(startDate, lastDay), 'day') : '—'}
              detail={closedDate ? 'Until the close' : 'So far'}
            />
            <Figure
              label="Longest stage"
              value={slowest.avgDays > 0 ? slowest.stage : '—'}
              detail={slowest.avgDays > 0 ? `${slowest.avgDays} days on average` : undefined}
            />
            <Figure
              label="Meetings"
              value={count('meeting', 'video_call', 'coffee')}
              detail={counted(count('call'), 'call')}
            />
            <Figure label="Letters" value={count('email_sent')} detail="Sent to investors" />
          </FigureRow>
          {times.fastest && times.slowest && (
            <FigureRow>
              <Figure label="First meeting to term sheet" value={inDays(times.toTermSheet)} />
              <Figure label="Term sheet to wire" value={inDays(times.toWire)} />
              <Figure
                label="Fastest"
                value={inDays(times.fastest.days)}
                detail={times.fastest.name}
              />
              <Figure
                label="Slowest"
                value={inDays(times.slowest.days)}
                detail={times.slowest.name}
              />
            </FigureRow>
          )}
          <Panel title="From the first name to the wire">
            <ol className="flex flex-col gap-2">
              {funnel.map((row) => (
                <RetroFunnelRow key={row.stage} row={row} first={first!} />
              ))}
            </ol>
          </Panel>
        </>
      )}
      <OpenEntries
        title="What it taught"
        register={lessons}
        groups={groupsBy(RETRO_CATEGORIES, 'category', ({ label }, rows) => (
          <GroupHeading aside={rows.length}>{label}</GroupHeading>
        ))}
        head={({ title, impact }) => (
          <RowHead title={title}>
            <LookBadge look={lookOf(impacts, impact)} />
          </RowHead>
        )}
        body={({ detail, nextRoundAction }) =>
          (detail || nextRoundAction) && (
            <div className="flex flex-col gap-3">
              {detail && <p className="whitespace-pre-line">{detail}</p>}
              {nextRoundAction && (
                <NoteBox title="🎯 Next round" hue="blue">
                  {nextRoundAction}
                </NoteBox>
              )}
            </div>
          )
        }
      />
    </>
  )
}

/**
 * Draws one stage as a bar, with its losses at the right and the reasons below. All bars are
 * measured against the first stage. With 10 entered, 6 converted and 1 waiting, 9 are decided, and
 * the row reads "-3 (67%)".
 */
function RetroFunnelRow({ row, first }: { row: FunnelStage; first: FunnelStage }) {
  const { stage, entered, converted, waiting, dropped } = row
  // A share of the first stage in percent, never below 8 so that the number inside the bar has
  // room: 10 of 40 gives 25, but 1 of 40 gives 8 instead of 2.5. Without anybody in the first
  // stage the width is 0, which also avoids dividing by zero.
  const width = first.entered > 0 ? Math.max((entered / first.entered) * 100, 8) : 0
  // Investors still waiting have not been won or lost, so they stay out of the conversion. If all
  // are waiting, decided is 0 and the right column stays empty.
  const decided = entered - waiting
  const conversion = decided > 0 ? Math.round((converted / decided) * 100) : 0
  // In an open round this equals the investors counted in dropped. In a closed round it can be
  // larger, because those who stayed without a passedOn date are lost too but have no reason
  // listed.
  const lost = decided - converted
  return (
    <li>
      <div className="grid grid-cols-[7.5rem_1fr_5.5rem] items-center gap-3">
        <span className="truncate text-right text-muted-foreground">{stage}</span>
        <span className="h-7">
          <span
            className="flex h-full items-center rounded-md bg-success/25 px-2 font-medium tabular-nums"
            style={{ width: `${width}%` }}
          >
            {entered}
          </span>
        </span>
        <span
          className={cn('text-xs tabular-nums', lost > 0 ? 'text-destructive' : 'text-success')}
        >
          {decided === 0 ? '' : lost > 0 ? `-${lost} (${conversion}%)` : `✓ ${conversion}%`}
        </span>
      </div>
      {dropped.map((reason) => (
        <p key={reason} className="ml-33 text-muted-foreground text-xs">
          ↳ {reason}
        </p>
      ))}
    </li>
  )
}
