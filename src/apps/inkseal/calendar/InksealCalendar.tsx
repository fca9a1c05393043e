import { CalendarDays, ChevronLeft, ChevronRight, Download } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { addMonths, type Day, monthNames } from '#lib/day.ts'
import { useInksealDocuments } from '../records/documents.ts'
import { CalendarAgenda } from './CalendarAgenda.tsx'
import { CalendarDayDetail } from './CalendarDayDetail.tsx'
import { buildCalendarEvents, CALENDAR_EVENT_TYPES, dayInUtc } from './calendarEvents.ts'
import { exportICalendar } from './iCalendar.ts'
import { MonthGrid } from './MonthGrid.tsx'

const shownTypes = ['expiry', 'completed', 'created', 'reminder'] as const

/** When agreements were made and completed, and when they end. */
export default function InksealCalendar() {
  const { currentWorkspace } = useWorkspace()
  const { documents, query } = useInksealDocuments(currentWorkspace?.id)
  const { open } = useFrame()
  const thisMonth = `${dayInUtc(new Date()).slice(0, 8)}01`
  const [month, setMonth] = useState(thisMonth)
  const [chosen, setChosen] = useState<Day | undefined>(() => dayInUtc(new Date()))
  const [type, setType] = useState('')
  const [look, setLook] = useState<'month' | 'agenda'>('month')
  const all = useMemo(() => buildCalendarEvents(documents), [documents])
  const events = all.filter((event) => !type || event.type === type)
  const ofMonth = events.filter(({ date }) => date.startsWith(month.slice(0, 7)))
  const ofDay = events.filter(({ date }) => date === chosen)
  const name = `${monthNames[Number(month.slice(5, 7)) - 1]} ${month.slice(0, 4)}`

  const day = chosen && (
    <aside className="flex min-w-0 flex-col gap-3">
      <h2 className="font-semibold">{writeDay(chosen)}</h2>
      {ofDay.length > 0 ? (
        <CalendarDayDetail events={ofDay} onOpen={(id) => open(`documents/${id}`)} />
      ) : (
        <p className="text-muted-foreground">Nothing on this day.</p>
      )}
    </aside>
  )
  return (
    <>
      <Toolbar>
        <IconButton
          icon={ChevronLeft}
          label="Previous month"
          onClick={() => setMonth(addMonths(month, -1))}
        />
        <h2 aria-live="polite" className="w-36 text-center font-semibold text-base">
          {name}
        </h2>
        <IconButton
          icon={ChevronRight}
          label="Next month"
          onClick={() => setMonth(addMonths(month, 1))}
        />
        <Button variant="ghost" disabled={month === thisMonth} onClick={() => setMonth(thisMonth)}>
          Today
        </Button>
        <div className="ml-auto flex flex-wrap items-center gap-2">
          <Select
            aria-label="Events"
            className="w-36"
            value={type}
            onValueChange={setType}
            options={[
              { value: '', label: 'All events' },
              ...shownTypes.map((each) => ({
                value: each as string,
                label: CALENDAR_EVENT_TYPES[each].label,
              })),
            ]}
          />
          <SegmentedControl
            label="Shown as"
            value={look}
            onValueChange={setLook}
            options={[
              { value: 'month', label: 'Grid' },
              { value: 'agenda', label: 'Agenda' },
            ]}
          />
          <Button
            variant="outline"
            onClick={() => exportICalendar(ofMonth, `inkseal-${month.slice(0, 7)}.ics`)}
          >
            <Download aria-hidden /> Export
          </Button>
        </div>
      </Toolbar>
      <QueryView query={query} failure="The agreements could not be loaded." isEmpty={() => false}>
        {() => (
          <div className="grid grid-cols-[minmax(0,1fr)_17rem] items-start gap-5 max-lg:grid-cols-1">
            {look === 'month' ? (
              <MonthGrid month={month} events={events} chosen={chosen} onChoose={setChosen} />
            ) : ofMonth.length > 0 ? (
              <CalendarAgenda events={ofMonth} onSelectDate={setChosen} />
            ) : (
              <EmptyHint
                icon={CalendarDays}
                title={`Nothing in ${name}`}
                hint="Agreements stand here on the days they are made, signed and due."
              />
            )}
            {day}
          </div>
        )}
      </QueryView>
    </>
  )
}
