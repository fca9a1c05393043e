/*
 * Lists the planned sends as sections by day and opens a dialog with the details of one. The rows
 * pass through withConflicts first, then are sorted by time and grouped by the reader's local day.
 * A click stores the plan together with its conflict text, and PlanDetail is mounted only while
 * one is stored. The dialog adds the progress of the campaign's send job, read when it opens.
 */
import { CalendarClock, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, writeInWords, writeMoment, writeShortDate, writeTime } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { type PlannedSend, plannedSends } from '../../calendar/plannedSends.ts'
import { withConflicts } from '../../calendar/plans.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { useSendJob } from '../../records/campaigns.ts'
import { count } from '../parts/pieces.tsx'

/** "Today", "Tomorrow", else the day by its name. */
export function queueDayLabel(date: Date, now = new Date()): string {
  // Counts up the day of the month, which rolls over by itself: day 31 plus one becomes the first
  // of the next month. Adding 24 hours instead could miss the next day when the clocks change.
  const tomorrow = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1)
  // toDateString drops the time and uses the local time zone, so 23:59 and 00:01 on either side of
  // midnight are different days although two minutes apart.
  if (date.toDateString() === now.toDateString()) return 'Today'
  if (date.toDateString() === tomorrow.toDateString()) return 'Tomorrow'
  return writeInWords(date, { weekday: 'long', month: 'short', day: 'numeric' })
}

const timeOf = (moment: string) => writeTime(moment)
/**
 * With numeric set to auto, zero reads as "this minute" instead of "in 0 minutes".
 */
const wait = new Intl.RelativeTimeFormat('en', { numeric: 'auto' })
/**
 * Picks the unit by distance so that the number stays readable. 89 minutes stay minutes, 90 become
 * 2 hours since 1.5 rounds up, 2,879 are still 48 hours, and 2,880 turn into 2 days. As the
 * minutes are rounded first, a send up to half a minute ago isn't called past yet.
 */
function countdown(moment: string): string {
  const minutes = Math.round((Date.parse(moment) - Date.now()) / 60_000)
  if (minutes < 0) return 'Past'
  if (minutes < 90) return wait.format(minutes, 'minute')
  return minutes < 2880
    ? wait.format(Math.round(minutes / 60), 'hour')
    : wait.format(Math.round(minutes / 1440), 'day')
}

/** What is planned to go out, day by day. */
export default function Queue() {
  const { workspaceId } = useMarketing()
  const { query } = plannedSends.useList(workspaceId)
  const { open } = useFrame()
  // Keeps the plan itself, not its id, so an open dialog goes on showing the plan as it was when
  // clicked, even if the list is read again.
  const [chosen, setChosen] = useState<PlannedSend & { conflict: string | null }>()
  return (
    <>
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={CalendarClock}
            title="Nothing is planned"
            description="Schedule a campaign, or plan a send in the calendar."
            actionLabel="Open the calendar"
            onAction={() => open('calendar')}
          />
        }
      >
        {(rows) => {
          // Sorting has to come before grouping, because Map.groupBy keeps groups in the order
          // their first member appears: sorted plans give sorted days, and sorted times within
          // each. The times are compared as text, which matches their order in time only while all
          // are written in the same format and offset.
          const plans = withConflicts(rows).toSorted((a, b) =>
            a.scheduled_at.localeCompare(b.scheduled_at),
          )
          // The group key is the local day as text. It is parsed back into a date for the title,
          // which gives local midnight of that same day, so queueDayLabel sees the right day.
          return [
            ...Map.groupBy(plans, ({ scheduled_at }) => new Date(scheduled_at).toDateString()),
          ].map(([day, own]) => (
            <Section
              key={day}
              title={queueDayLabel(new Date(day))}
              actions={<Badge>{own.length}</Badge>}
            >
              {own.map((plan) => (
                <button
                  key={plan.id}
                  type="button"
                  className="rounded-lg text-left"
                  onClick={() => setChosen(plan)}
                >
                  <Card interactive className="flex flex-wrap items-center gap-x-4 gap-y-1 py-3">
                    <span className="font-medium">{plan.campaign_name}</span>
                    {plan.priority !== 'normal' && <Badge>{plan.priority}</Badge>}
                    {plan.status !== 'scheduled' && <Badge tone="warning">{plan.status}</Badge>}
                    {plan.conflict && (
                      <TriangleAlert aria-label={plan.conflict} className="size-4 text-warning" />
                    )}
                    <span className="ml-auto text-muted-foreground text-xs tabular-nums">
                      {timeOf(plan.scheduled_at)} · {counted(plan.audience_size, 'reader')} ·{' '}
                      {plan.channel}
                    </span>
                  </Card>
                </button>
              ))}
            </Section>
          ))
        }}
      </QueryView>
      {chosen && <PlanDetail plan={chosen} onClose={() => setChosen(undefined)} />}
    </>
  )
}

function PlanDetail({
  plan,
  onClose,
}: {
  plan: PlannedSend & { conflict: string | null }
  onClose: () => void
}) {
  const { open } = useFrame()
  // A plan may have no campaign, yet a hook can't be called conditionally, so it is called with a
  // fallback id. The progress below appears only if a job comes back.
  const { data: job } = useSendJob(plan.campaign_id ?? '')
  // The keys are the labels shown, and their order here is the order in the dialog. The countdown
  // is worked out at render and doesn't tick by itself.
  const facts = {
    Status: plan.status,
    Priority: plan.priority,
    Channel: plan.channel,
    Scheduled: writeMoment(plan.scheduled_at),
    Timezone: plan.timezone,
    Audience: count(plan.audience_size),
    Countdown: countdown(plan.scheduled_at),
    Created: writeShortDate(plan.created_at),
    Conflicts: plan.conflict ? 'Yes' : 'None',
  }
  // The dialog is open for as long as it is mounted, so closing it means having the parent clear
  // its chosen plan through onClose. Progress needs more than zero recipients, which also keeps
  // the bar's division from having a zero below the line.
  return (
    <Dialog open onOpenChange={onClose} title={plan.campaign_name}>
      <DialogBody>
        {plan.conflict && <p className="text-warning">{plan.conflict}</p>}
        <dl className="grid grid-cols-3 gap-3">
          {Object.entries(facts).map(([label, value]) => (
            <div key={label}>
              <dt className="text-muted-foreground text-xs">{label}</dt>
              <dd className="first-letter:uppercase">{value}</dd>
            </div>
          ))}
        </dl>
        {plan.notes && <p className="text-muted-foreground">{plan.notes}</p>}
        {job && job.total_recipients > 0 && (
          <div>
            <p className="mb-1 text-muted-foreground text-xs">
              {count(job.processed)} of {count(job.total_recipients)} sent
            </p>
            <Bar fraction={job.processed / job.total_recipients} />
          </div>
        )}
      </DialogBody>
      {plan.campaign_id && (
        <DialogFooter>
          <Button variant="outline" onClick={() => open(`campaign/${plan.campaign_id}`)}>
            Open the campaign
          </Button>
        </DialogFooter>
      )}
    </Dialog>
  )
}
