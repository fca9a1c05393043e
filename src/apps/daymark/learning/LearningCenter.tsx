/*
 * Draws a page of guidance with one section open at a time, taken from the data in guide.ts. The
 * id of the open section is the only state: a row of buttons sets it, and what stands beneath is
 * drawn from the section found by it. Steps, topics and tips appear where a section has them,
 * while the tables of lengths, buffers and notice hang on the id 'best-practices' and the list of
 * keys on 'tips'. Nothing is loaded or saved, so a fresh mount begins with the first steps again.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import {
  bufferTimes,
  learningKeys,
  learningSections,
  meetingLengths,
  noticeTimes,
} from './guide.ts'

/** Guidance on running a booking calendar. */
export default function LearningCenter() {
  // Holds an id and not the section itself. It has to match an id in guide.ts, and since ids are
  // plain strings there, the type checker would not notice a mismatch.
  const [chosen, setChosen] = useState('getting-started')
  // An id that matches nothing falls back to the first section, so the list must keep at least one
  // entry: with none, `!` would hide an undefined and the reads below would throw. The buttons
  // compare with `section.id` and not with `chosen`, so the highlighted one belongs to the content
  // on show even after a fallback.
  const section = learningSections.find(({ id }) => id === chosen) ?? learningSections[0]!
  // Titles, tips and shortcuts serve as React keys below, so none may appear twice in its list.
  // The line that joins the step numbers is left out after the last one: with five steps it is
  // drawn for i = 0 to 3, while the circles read 1 to 5.
  return (
    <div className="flex max-w-4xl flex-col gap-5">
      <p className="text-muted-foreground">
        Master Daymark with guides, best practices, and scheduling strategies.
      </p>
      <div className="flex gap-2 overflow-x-auto">
        {learningSections.map(({ id, icon: Icon, label }) => (
          <Button
            key={id}
            variant={id === section.id ? 'default' : 'outline'}
            aria-pressed={id === section.id}
            onClick={() => setChosen(id)}
          >
            <Icon aria-hidden /> {label}
          </Button>
        ))}
      </div>
      <p className="border-l-2 pl-3 text-muted-foreground">{section.description}</p>
      {section.steps && (
        <ol className="flex flex-col">
          {section.steps.map(({ title, description }, i) => (
            <li key={title} className="relative flex gap-4 pb-5 last:pb-0">
              {i < section.steps!.length - 1 && (
                <span aria-hidden className="absolute top-7 bottom-0 left-3.5 w-px bg-border" />
              )}
              <span className="grid size-7 shrink-0 place-items-center rounded-full bg-primary-fill font-medium text-white text-xs">
                {i + 1}
              </span>
              <div>
                <p className="font-medium">{title}</p>
                <p className="text-muted-foreground">{description}</p>
              </div>
            </li>
          ))}
        </ol>
      )}
      {section.id === 'best-practices' && (
        <div className="grid gap-3 @3xl/view:grid-cols-2">
          <Card className="flex flex-col gap-2">
            <h2 className="font-medium">Duration Selection Guide</h2>
            <p className="text-muted-foreground">Match your meeting duration to its purpose</p>
            {meetingLengths.map(([length, name, use]) => (
              <p key={length} className="flex items-center gap-2">
                <Badge tone="primary">{length}</Badge> {name}
                <span className="min-w-0 truncate text-muted-foreground">{use}</span>
              </p>
            ))}
          </Card>
          <Card className="flex flex-col gap-2">
            <h2 className="font-medium">Buffer & Notice Time Guide</h2>
            <p className="text-muted-foreground">Recommended settings by meeting type</p>
            <Recommended title="Buffer Times" rows={bufferTimes} />
            <Recommended title="Minimum Notice" rows={noticeTimes} />
          </Card>
        </div>
      )}
      {section.topics.length > 0 && (
        <div className="grid gap-3 @2xl/view:grid-cols-2">
          {section.topics.map(({ title, badge, text }) => (
            <Card key={title}>
              <p className="flex items-center justify-between gap-2 font-medium">
                {title} {badge && <Badge>{badge}</Badge>}
              </p>
              <p className="mt-1 text-muted-foreground">{text}</p>
            </Card>
          ))}
        </div>
      )}
      {section.id === 'tips' && (
        <Card className="flex flex-col gap-2">
          <h2 className="font-medium">Keyboard shortcuts</h2>
          {learningKeys.map(([what, keys]) => (
            <p key={keys} className="flex items-center justify-between gap-3">
              {what} <Kbd keys={keys} />
            </p>
          ))}
        </Card>
      )}
      {section.tips && (
        <Card>
          <ul className="flex flex-col gap-2">
            {section.tips.map((tip) => (
              <li key={tip} className="flex gap-2">
                <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-success" /> {tip}
              </li>
            ))}
          </ul>
        </Card>
      )}
    </div>
  )
}

interface RecommendedProps {
  title: string
  /**
   * Readonly at both levels, so that the `as const` tables of guide.ts fit. The situation is the
   * React key of its row and must be unique within a table.
   */
  rows: readonly (readonly [situation: string, advice: string])[]
}

/**
 * One titled table inside a card. The border and the space above it come only when something
 * precedes it in its parent, as the card's heading does here.
 */
const Recommended = ({ title, rows }: RecommendedProps) => (
  <div className="flex flex-col gap-1.5 not-first:border-t not-first:pt-2">
    <h3 className="text-muted-foreground text-xs">{title}</h3>
    {rows.map(([situation, advice]) => (
      <p key={situation} className="flex items-center justify-between gap-2">
        {situation} <Badge>{advice}</Badge>
      </p>
    ))}
  </div>
)
