/*
 * Shows up to eight dates of a matter that are neither done nor settled, in the order the list
 * delivers them. The button and the rows all lead to the tab with all dates.
 */
import { CalendarClock } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { EventRow } from '../calendar/EventRow.tsx'
import { isSettled, matterEvents } from '../records/events.ts'
import type { Matter } from '../records/matters.ts'

/** The next dates of a matter, what is late first. */
export function NextSteps({ matter }: { matter: Matter }) {
  const { open } = useFrame()
  const { query } = matterEvents.useList(matter.id)
  // Filters before cutting: of twelve dates with five done, the other seven appear, even those
  // beyond the eighth place. While nothing is loaded, data stays undefined rather than becoming an
  // empty list, which would read as nothing being due.
  const data = query.data
    ?.filter((event) => !event.done_at && !isSettled(event, matter))
    .slice(0, 8)
  const showAll = () => open(`matter-detail/${matter.id}/dates`)
  return (
    <Section
      title="What comes next"
      actions={
        <Button variant="ghost" size="sm" onClick={showAll}>
          All dates
        </Button>
      }
    >
      <QueryView
        query={{ ...query, data }}
        failure="The dates could not be loaded."
        empty={
          <EmptyHint
            icon={CalendarClock}
            title="Nothing is due"
            hint="Enter dates under “Dates”."
          />
        }
      >
        {(events) => (
          <ul className="divide-y rounded-lg border bg-card">
            {events.map((event) => (
              <EventRow key={event.id} event={event} onOpen={showAll} />
            ))}
          </ul>
        )}
      </QueryView>
    </Section>
  )
}
