import { useState } from 'react'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { addDays, localToday } from '#lib/day.ts'
import { shiftSpan } from './spans.ts'
import { Timeline, type TimelineItem } from './Timeline.tsx'

const today = localToday()
const steps = [
  'Survey the site',
  'Ask for three offers',
  'Building permit, with the neighbours’ consent',
  'Foundations',
  'Walls and roof',
  'Wiring',
  'Handover',
]

const first: TimelineItem[] = Array.from({ length: 700 }, (_, index) => {
  const start = addDays(today, (index % 7) * 6 - 8 + Math.floor(index / 7))
  return {
    id: String(index),
    title: steps[index % 7]!,
    span: index % 7 === 6 ? undefined : { start, end: addDays(start, (index % 5) * 3) },
  }
})

export default function TimelineGallery() {
  const [items, setItems] = useState(first)
  return (
    <Specimen
      title="For work that takes days or months, when the question is what overlaps and what waits."
      className="block"
    >
      <Timeline
        label="Warehouse"
        items={items}
        onOpen={() => {}}
        onChange={(id, part, days) =>
          setItems(
            items.map((each) =>
              each.id === id && each.span
                ? { ...each, span: shiftSpan(each.span, part, days) }
                : each,
            ),
          )
        }
      />
    </Specimen>
  )
}
