/*
 * Shows the planned meetings of the next thirty days, the booked hours of the same span and
 * recordings that belong to a meeting or booking. Meetings come from Daymark and recordings from
 * Gatheron's own records, side by side and without being matched to each other. One command opens
 * the planning dialog, from the toolbar as well as from the empty state.
 */
import { CalendarDays, Plus } from 'lucide-react'
import { useState } from 'react'
import {
  BookedHours,
  changeMeeting,
  planMeeting,
  removeMeeting,
  ScheduleMeetingDialog,
  useMeetings,
  WorkspaceMeetingRow,
} from '#apps/daymark/public.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { RecordingRows } from '../library/RecordingRows.tsx'
import { useGatheron } from '../parts/useGatheron.ts'
import { useRecordings } from '../records/recordings.ts'

/**
 * In milliseconds, as `Date.now` counts: `days(30)` is 2,592,000,000.
 */
const days = (count: number) => count * 86_400_000

/** What the workspace has planned, and what was recorded of it. */
export default function Meetings() {
  const { workspaceId, canEdit } = useGatheron()
  // Read once, when the screen mounts. A new time at each render would shift the span, and with it
  // what `useMeetings` and `BookedHours` are asked for.
  const [now] = useState(Date.now)
  const { occurrences, query } = useMeetings(workspaceId, now, now + days(30))
  const { data: recordings = [] } = useRecordings(workspaceId)
  const [isPlanning, setPlanning] = useState(false)
  // Either id is enough. Ten of these at most are shown, in the order in which `useRecordings`
  // gives them.
  const recorded = recordings.filter((one) => one.meeting_id || one.booking_id)
  const add: Command = {
    id: 'gatheron.meeting.add',
    label: 'Plan a meeting',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    // Opens the dialog only; the meeting is planned when its form is submitted, and the dialog
    // renders only with a workspace.
    run: () => setPlanning(true),
  }
  useCommands([add])
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">The next thirty days.</p>
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <BookedHours workspaceId={workspaceId} from={now} until={now + days(30)} />
      <QueryView
        query={{ data: query.data && occurrences, error: query.error, refetch: query.refetch }}
        failure="The meetings could not be loaded."
        isEmpty={(all) => all.length === 0}
        empty={
          <EmptyState
            isSecondOffer
            icon={CalendarDays}
            title="Nothing is planned"
            description="Meetings of the workspace stand here and in Daymark."
            command={add}
          />
        }
      >
        {(all) => (
          <div className="divide-y rounded-lg border bg-card">
            {all.slice(0, 200).map((meeting) => (
              <WorkspaceMeetingRow
                key={`${meeting.id} ${meeting.starts_at}`}
                meeting={meeting}
                {...(canEdit && { onUpdate: changeMeeting, onDelete: removeMeeting })}
              />
            ))}
          </div>
        )}
      </QueryView>
      {recorded.length > 0 && (
        <Section title="Recorded">
          <RecordingRows recordings={recorded.slice(0, 10)} />
        </Section>
      )}
      {isPlanning && workspaceId && (
        <ScheduleMeetingDialog
          onSubmit={(form) => planMeeting(workspaceId, form)}
          onClose={() => setPlanning(false)}
        />
      )}
    </>
  )
}
