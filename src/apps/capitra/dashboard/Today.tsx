/*
 * Puts together the day's view of a round: four figures, the investors due for a letter, recent
 * activity, progress and coming meetings. Everything comes from the fundraise state; two memoised
 * lists are derived from it, one of due investors ranked by priority and one of scheduled meetings
 * by date. Actions leave through two doors: `open` goes to the follow-up queue, and `ask` requests
 * an investor, letter or activity form. While the round has no investors, an invitation to add one
 * takes the place of the whole view.
 */
import { CalendarDays, CircleCheck, Mail, Plus } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { daysBetween } from '#lib/day.ts'
import { computeFollowUpDecay, factsOf, nextContactDay } from '#lib/fundraising/followUps.ts'
import { computeInvestorPriority } from '#lib/fundraising/priority.ts'
import { useDesk } from '../frame/desk.ts'
import { ActivityList } from '../parts/ActivityList.tsx'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { StageBadge } from '../parts/marks.tsx'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { RaiseProgressCard } from './RaiseProgressCard.tsx'

/**
 * Limits the rows of the letter panel only. Its header counts the full list, so with nine due it
 * reads "All 9" above six rows.
 */
const most = 6

/** The morning of a founder: whom to write to, with the letter begun, and where the round stands. */
export default function Today() {
  const state = useFundraiseState()
  const { activeRound, openInvestors, activities, activitiesOf, meetings, now, today } = state
  const { open } = useFrame()
  const { ask } = useDesk()
  const { short, money } = useMoney()
  const write = useNotation()

  // Pairs each open investor who has not wired with a priority and a follow-up result, keeps those
  // whose contact day has come, and puts the highest total first. The priority supplies the row's
  // hint and the order; the follow-up result supplies the text with which the letter begins. Today
  // counts as due, and so do days gone by: on 10 March, contact days of the 8th and 10th are in
  // and the 11th is out.
  const dueFirst = useMemo(
    () =>
      openInvestors
        .filter(({ stage }) => stage !== 'wired')
        .map((investor) => {
          // Fetched once per investor, so that both computations judge the same activities.
          const own = activitiesOf(investor.id)
          return {
            investor,
            priority: computeInvestorPriority(investor, own, now),
            decay: computeFollowUpDecay(investor, own, now, factsOf(activeRound, now)),
          }
        })
        .filter(({ investor }) => nextContactDay(investor) <= today)
        .sort((a, b) => b.priority.total - a.priority.total),
    [openInvestors, activitiesOf, activeRound, now, today],
  )
  // Only the date is compared, so a meeting from this morning stays listed until the day is over.
  // Filtering makes a new array, which the sort may reorder without touching `meetings`.
  const toCome = useMemo(
    () =>
      meetings
        .filter(({ status, date }) => status === 'scheduled' && date >= today)
        .sort((a, b) => (a.date < b.date ? -1 : 1)),
    [meetings, today],
  )

  // This return has to stay below the hooks: React expects the same hooks in the same order on
  // each render, and the count of investors can change between two of them. Without the right to
  // edit, no label is passed for the action.
  if (state.investorCount === 0) {
    return (
      <EmptyState
        icon={Plus}
        title={`${activeRound.name} has no investors yet`}
        description="Add the first name. From then on you see here each morning whom to write to."
        actionLabel={state.canEdit ? 'Add investor' : undefined}
        onAction={() => ask({ kind: 'investor' })}
        className="m-auto"
      />
    )
  }

  const { targetCloseDate } = activeRound
  // Holds a number only when a closing day is set; otherwise `&&` passes on the undefined or empty
  // value itself. The last figure tests for both before it compares, so a close that is today, 0,
  // still counts as a number of days and not as a missing date.
  const daysLeft = targetCloseDate && daysBetween(today, targetCloseDate)
  // Talks run from the first meeting to the term sheet; an investor in any other stage is left
  // out. The figure is set against `investorCount`, the same count that decides above whether the
  // view is empty.
  const inTalks = openInvestors.filter(({ stage }) =>
    ['first_meeting', 'partner_meeting', 'due_diligence', 'term_sheet'].includes(stage),
  )
  // What is still to come is held at zero or above: with 500,000 committed and 600,000 wired it
  // shows 0, not a negative sum. A close three days past gives -3, which is turned round and shown
  // as days over. "Write" only asks for the letter form with the investor and a suggested text
  // filled in. The activity list takes the first eight entries in the order the state gives them,
  // and the meetings panel the first five by date.
  return (
    <div className="flex flex-col gap-5">
      <FigureRow>
        <Figure
          label="Committed"
          value={short(state.totalCommitted)}
          exact={money(state.totalCommitted)}
          detail={`${Math.round(state.progressPercent)}% of ${short(activeRound.targetAmount)}`}
        />
        <Figure
          label="Wired"
          value={short(state.totalWired)}
          exact={money(state.totalWired)}
          detail={`${short(Math.max(0, state.totalCommitted - state.totalWired))} to come`}
        />
        <Figure
          label="In talks"
          value={write.figure(inTalks.length)}
          detail={`of ${counted(state.investorCount, 'investor')}`}
        />
        <Figure
          label="To the close"
          value={
            daysLeft === undefined || daysLeft === ''
              ? '—'
              : daysLeft < 0
                ? `${counted(-daysLeft, 'day')} over`
                : counted(daysLeft, 'day')
          }
          detail={targetCloseDate ? write.day(targetCloseDate) : 'No day was set'}
        />
      </FigureRow>

      <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-5">
        <div className="flex flex-col gap-4 @3xl/view:col-span-3">
          <Panel
            title="Write to them today"
            action={dueFirst.length > most ? `All ${dueFirst.length}` : 'Follow-ups'}
            onAction={() => open('outreach/followup_queue')}
          >
            {dueFirst.length === 0 ? (
              <EmptyHint
                icon={CircleCheck}
                title="Nobody is waiting"
                hint="Whoever should hear from you next appears here on the day."
              />
            ) : (
              <ul className="flex flex-col">
                {dueFirst.slice(0, most).map(({ investor, priority, decay }) => (
                  <InvestorRow
                    key={investor.id}
                    investor={investor}
                    detail={priority.suggestedAction}
                  >
                    <StageBadge stage={investor.stage} className="@max-lg/view:hidden" />
                    {state.canEdit && (
                      <Button
                        variant="outline"
                        size="sm"
                        className="relative"
                        onClick={() =>
                          ask({
                            kind: 'letter',
                            investorIds: [investor.id],
                            body: decay.suggestedMessage,
                          })
                        }
                      >
                        <Mail aria-hidden />
                        Write
                      </Button>
                    )}
                  </InvestorRow>
                ))}
              </ul>
            )}
          </Panel>
          <Panel
            title="What happened"
            aside={
              state.canEdit && (
                <Button variant="ghost" size="sm" onClick={() => ask({ kind: 'activity' })}>
                  Log activity
                </Button>
              )
            }
          >
            <ActivityList activities={activities.slice(0, 8)} />
          </Panel>
        </div>
        <div className="flex flex-col gap-4 @3xl/view:col-span-2">
          <RaiseProgressCard />
          <Panel title="Meetings to come">
            {toCome.length === 0 ? (
              <EmptyHint
                icon={CalendarDays}
                title="No meetings planned"
                hint="Plan one from an investor’s panel."
              />
            ) : (
              <ul className="flex flex-col gap-2">
                {toCome.slice(0, 5).map((meeting) => (
                  <li key={meeting.id} className="flex min-w-0 items-center gap-2">
                    <Badge tone={meeting.date === today ? 'primary' : 'neutral'}>
                      {meeting.date === today ? 'Today' : write.shortDay(meeting.date)}
                    </Badge>
                    <span className="min-w-0 flex-1 truncate">{meeting.title}</span>
                    <span className="text-muted-foreground text-xs tabular-nums">
                      {meeting.details?.time}
                    </span>
                  </li>
                ))}
              </ul>
            )}
          </Panel>
        </div>
      </div>
    </div>
  )
}
