/*
 * Shows a matter's events in two sections, dates and milestones, each with its own button to add
 * one. Both sections filter the result of a single query, so they load and fail together. Adding
 * and editing share one `EventDialog`, and the `edited` state decides which of the two it does.
 */
import { CalendarClock, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { EventDialog } from '../calendar/EventDialog.tsx'
import { EventRow } from '../calendar/EventRow.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { isSettled, matterEvents, type PracticeEvent } from '../records/events.ts'
import type { MatterTabProps } from './matterTabs.ts'

/** Court dates and deadlines, and the steps that the client sees as well. */
export default function DatesTab({ matter }: MatterTabProps) {
  // Without this right there are no add buttons, and rows get no `onOpen`, so the dialog cannot be
  // reached.
  const { canEdit } = useJuriva()
  const { query } = matterEvents.useList(matter.id)
  // Three cases in one state: `undefined` keeps the dialog closed, a string is the type of a new
  // event, and an object is the event being edited. The dialog gets either `type` or `event`,
  // never both.
  const [edited, setEdited] = useState<PracticeEvent | string>()
  // Each entry holds a title, the type a new event starts with, and the test for what belongs
  // there. The two tests are opposites, so every event lands in exactly one section: a hearing
  // goes under "Dates", although new ones there start as a deadline. `as const` keeps each entry a
  // tuple, so its three parts retain their own types when unpacked.
  const parts = [
    ['Dates', 'deadline', (event: PracticeEvent) => event.event_type !== 'milestone'],
    ['Milestones', 'milestone', (event: PracticeEvent) => event.event_type === 'milestone'],
  ] as const
  // The filter runs before `QueryView` sees the data, so one section can say it is empty while the
  // other has rows. Data not yet loaded stays `undefined`, which is not the same as an empty list.
  return (
    <div className="grid grid-cols-1 items-start gap-6 @3xl/view:grid-cols-2">
      {parts.map(([title, type, belongs]) => (
        <Section
          key={title}
          title={title}
          actions={
            canEdit && (
              <Button variant="outline" size="sm" onClick={() => setEdited(type)}>
                <Plus aria-hidden /> {type === 'milestone' ? 'Add milestone' : 'Add date'}
              </Button>
            )
          }
        >
          <QueryView
            query={{ ...query, data: query.data?.filter(belongs) }}
            failure="The dates could not be loaded."
            empty={
              <EmptyState
                icon={CalendarClock}
                title={type === 'milestone' ? 'No milestones yet' : 'No dates yet'}
                description={
                  type === 'milestone'
                    ? 'They show how far the matter came, here and on the client’s page.'
                    : 'Hearings, deadlines and meetings. You hear of each in time.'
                }
              />
            }
          >
            {(events) => (
              <ul className="divide-y rounded-lg border bg-card">
                {events.map((event) => (
                  <EventRow
                    key={event.id}
                    event={event}
                    isSettled={isSettled(event, matter)}
                    onOpen={canEdit ? () => setEdited(event) : undefined}
                  />
                ))}
              </ul>
            )}
          </QueryView>
        </Section>
      ))}
      {edited && (
        <EventDialog
          matter={matter}
          {...(typeof edited === 'string' ? { type: edited } : { event: edited })}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  )
}
