/*
 * Builds the start view from three separate reads: the counted figures, the meetings of the next
 * seven days and the recordings. The figures and the recordings each have their own QueryView, so
 * a failure in one leaves the other standing. The lists are cut to four meetings and five
 * recordings, and the button beside each opens the full view through the frame. Hours are rounded
 * to one decimal, so 5,000 seconds show as 1.4. Recording is offered from the empty list only to
 * those who may edit.
 */
import { useQuery } from '@tanstack/react-query'
import { AudioLines, CalendarDays, Clock, ListChecks, Mic } from 'lucide-react'
import { useState } from 'react'
import { useMeetings, WorkspaceMeetingRow } from '#apps/daymark/public.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadingFigures } from '#core/ui/Figure.tsx'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { RecordingRows } from '../library/RecordingRows.tsx'
import { useBeginning } from '../parts/recording.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import { UnfinishedTakes } from '../recorder/UnfinishedTakes.tsx'
import { gatheronStats, useRecordings } from '../records/recordings.ts'

/** How it stands: what comes next, what was said last, and what is still to be done. */
export default function Dashboard() {
  const { workspaceId, canEdit } = useGatheron()
  const { open } = useFrame()
  const { record } = useBeginning()
  // Passed as a function, Date.now runs once, on the first render. The window of meetings then
  // keeps its bounds; a fresh time on each render would ask for a different range each time.
  const [now] = useState(Date.now)
  // Nothing is sorted here: the first five rows are shown as the latest, so the order in which
  // this list arrives matters.
  const recordings = useRecordings(workspaceId)
  // Seven days of 86,400,000 milliseconds each, counted from the first render and not from the
  // start of a calendar week. The row key joins id and start, so occurrences that share an id stay
  // apart.
  const { occurrences } = useMeetings(workspaceId, now, now + 7 * 86_400_000)
  return (
    <>
      <UnfinishedTakes />
      <QueryView
        query={useQuery(gatheronStats(workspaceId))}
        failure="The figures could not be counted."
        loading={<LoadingFigures count={4} />}
      >
        {(stats) => (
          <div className="grid shrink-0 grid-cols-2 gap-3 @3xl/view:grid-cols-4">
            <KpiCard
              label="Recorded this week"
              value={stats.meetingsThisWeek}
              icon={CalendarDays}
            />
            <KpiCard
              label="Hours recorded"
              value={Math.round((stats.seconds / 3600) * 10) / 10}
              icon={Clock}
            />
            <KpiCard label="Open action items" value={stats.actionItemsPending} icon={ListChecks} />
            <KpiCard label="Recordings" value={stats.totalRecordings} icon={AudioLines} />
          </div>
        )}
      </QueryView>
      <Section
        title="Coming up"
        actions={
          <Button variant="ghost" onClick={() => open('meetings')}>
            All meetings
          </Button>
        }
      >
        {occurrences.length > 0 ? (
          <div className="divide-y rounded-lg border bg-card">
            {occurrences.slice(0, 4).map((meeting) => (
              <WorkspaceMeetingRow key={`${meeting.id} ${meeting.starts_at}`} meeting={meeting} />
            ))}
          </div>
        ) : (
          <EmptyHint
            icon={CalendarDays}
            title="Nothing is planned this week"
            hint="Meetings of the workspace stand here."
          />
        )}
      </Section>
      <Section
        title="Latest recordings"
        actions={
          <Button variant="ghost" onClick={() => open('library')}>
            Library
          </Button>
        }
      >
        <QueryView
          query={recordings}
          failure="The recordings could not be loaded."
          isEmpty={(rows) => rows.length === 0}
          empty={
            <EmptyState
              icon={Mic}
              title="No recordings yet"
              description="Record a meeting, and find again what was said and promised."
              {...(canEdit && { actionLabel: 'Start Live Meeting', onAction: record })}
            />
          }
        >
          {(rows) => <RecordingRows recordings={rows.slice(0, 5)} />}
        </QueryView>
      </Section>
    </>
  )
}
