import { CalendarCheck, CalendarPlus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readText } from '#lib/read.ts'
import { useDesk } from '../frame/desk.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { ActivityTimeline } from './ActivityTimeline.tsx'
import { activityTypeLabel, loggedTypes } from './activityTypes.ts'
import { FollowUpItem } from './FollowUpItem.tsx'
import type { FollowUpGroup } from './followUps.ts'
import { useFollowUps } from './useFollowUps.ts'

const headings: Record<FollowUpGroup, string> = {
  overdue: 'Overdue',
  today: 'Today',
  upcoming: 'Upcoming',
  completed: 'Done',
}
const most = 60

/** What to come back to, and everything that happened. */
export default function Activities() {
  const { activities, canEdit } = useDealFlowState()
  const { ask } = useDesk()
  const [shown, setShown] = useStoredValue('purselo-activities', (stored) =>
    readText(stored, 'follow-ups'),
  )
  const [type, setType] = useState('')
  const ofType = useMemo(
    () => (type ? activities.filter((one) => one.type === type) : activities),
    [activities, type],
  )
  const log = () => ask({ kind: 'activity' })
  if (activities.length === 0) {
    return (
      <EmptyState
        icon={CalendarCheck}
        title="Nothing logged yet"
        description="Calls, meetings and what to come back to stand here, for everybody in the fund."
        actionLabel={canEdit ? 'Log activity' : undefined}
        onAction={log}
        className="m-auto"
      />
    )
  }
  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="What to show"
          value={shown}
          onValueChange={setShown}
          options={[
            { value: 'follow-ups', label: 'Follow-ups' },
            { value: 'timeline', label: 'Timeline' },
          ]}
        />
        {shown === 'timeline' && (
          <Select
            aria-label="Type"
            className="w-44"
            value={type}
            onValueChange={setType}
            options={[
              { value: '', label: 'All types' },
              ...[...loggedTypes, 'stage_change'].map((value) => ({
                value,
                label: activityTypeLabel(value),
              })),
            ]}
          />
        )}
        {canEdit && (
          <Button className="ml-auto" onClick={log}>
            <CalendarPlus aria-hidden /> Log activity
          </Button>
        )}
      </Toolbar>
      {shown === 'timeline' ? <ActivityTimeline activities={ofType} /> : <FollowUps />}
    </>
  )
}

function FollowUps() {
  const groups = useFollowUps()
  const filled = Object.entries(groups).filter(([, own]) => own.length > 0)
  if (filled.length === 0) {
    return (
      <EmptyState
        icon={CalendarCheck}
        title="Nothing to come back to"
        description="Log an activity with a follow-up, and it stands here on its day."
      />
    )
  }
  return filled.map(([group, own]) => (
    <section key={group} className="flex flex-col gap-2">
      <h2 className="font-medium">
        {headings[group as FollowUpGroup]}{' '}
        <span className="font-normal text-muted-foreground tabular-nums">
          {writeFigure(own.length)}
        </span>
      </h2>
      <div className="grid @3xl/view:grid-cols-2 gap-2">
        {own.slice(0, most).map((activity) => (
          <FollowUpItem key={activity.id} activity={activity} group={group as FollowUpGroup} />
        ))}
      </div>
      {own.length > most && (
        <p className="text-muted-foreground text-xs">
          The first {most}. The others follow as these are done.
        </p>
      )}
    </section>
  ))
}
