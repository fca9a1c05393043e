/*
 * Shows the calendar with sample events laid out around today, and keeps them in state so that
 * dragging and pulling have a lasting effect. Both callbacks end in `change`, which shifts the one
 * event with that id and leaves the rest as they are.
 */
import { useState } from 'react'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { addDays, localToday } from '#lib/day.ts'
import type { CalendarItem } from './CalendarEventCard.tsx'
import { CalendarView } from './CalendarView.tsx'
import { shiftSpan } from './spans.ts'

const today = localToday()
/**
 * `days` counts the first day too, hence the minus one: from -2 over 5 days runs from two days ago
 * to two days ahead, and 1 day gives an end equal to the start.
 */
const event = (id: string, title: string, from: number, days: number, time?: string) => ({
  id,
  title,
  time,
  start: addDays(today, from),
  end: addDays(today, from + days - 1),
})

const first: CalendarItem[] = [
  event('fair', 'Trade fair in Rotterdam', -2, 5),
  event('audit', 'Annual audit', 3, 12),
  event('board', 'Board meeting', 1, 1, '9:30 AM'),
  event('lunch', 'Team lunch', 1, 1, '12:00 PM'),
  event('call', 'Call with the landlord about the new entrance', 1, 1, '2:00 PM'),
  event('pay', 'Payroll', 4, 1),
  event('review', 'Contract review', 1, 1),
]

export default function CalendarViewGallery() {
  const [items, setItems] = useState(first)
  const change = (id: string, part: 'whole' | 'start' | 'end', days: number) =>
    setItems(
      items.map((each) => (each.id === id ? { ...each, ...shiftSpan(each, part, days) } : each)),
    )
  return (
    <Specimen
      title="For things that happen on a day, when the question is what is on this week."
      className="block"
    >
      <CalendarView
        label="Office"
        items={items}
        onOpen={() => {}}
        onMove={(id, days) => change(id, 'whole', days)}
        onResize={change}
        renderPreview={(id) => items.find((each) => each.id === id)?.title}
      />
    </Specimen>
  )
}
