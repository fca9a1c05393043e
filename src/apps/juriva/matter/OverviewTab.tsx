/*
 * Puts the matter's open conflicts, key facts, texts and parties in one column and its next dates
 * in another. The facts come from the matter passed in, while conflicts, parties and dates are
 * loaded by their own components from the same matter.
 */
import { CalendarCheck, CalendarX, Scale, UserRound } from 'lucide-react'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { practiceLabel } from '#lib/legal/practice.ts'
import { JurivaInfoRow } from '../parts/looks.tsx'
import { usePracticePeople } from '../parts/usePracticePeople.ts'
import { MatterConflicts } from './MatterConflicts.tsx'
import { MatterParties } from './MatterParties.tsx'
import type { MatterTabProps } from './matterTabs.ts'
import { NextSteps } from './NextSteps.tsx'

/** What the matter is about, who is in it, and what comes next. */
export default function OverviewTab({ matter }: MatterTabProps) {
  const { description, client_summary, responsible_id, practice_area, opened_on, closed_on } =
    matter
  const { day } = useNotation()
  // Takes the ids to look up and gives back a function that turns an id into what the row shows.
  const person = usePracticePeople([responsible_id])
  // One column until the view is wide enough, then three parts to two: of 1000px, less a gap of
  // 24px, about 586 and 390. The zero minimum lets long words wrap instead of widening a column.
  return (
    <div className="grid grid-cols-1 items-start gap-6 @4xl/view:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
      <div className="flex min-w-0 flex-col gap-6">
        <MatterConflicts matter={matter} />
        <Card className="flex flex-col gap-4">
          <dl className="grid grid-cols-2 gap-4 @2xl/view:grid-cols-4">
            <JurivaInfoRow icon={UserRound} label="Responsible" value={person(responsible_id)} />
            <JurivaInfoRow icon={Scale} label="Practice" value={practiceLabel(practice_area)} />
            <JurivaInfoRow icon={CalendarCheck} label="Opened" value={day(opened_on)} />
            <JurivaInfoRow
              icon={CalendarX}
              label="Closed"
              value={closed_on ? day(closed_on) : 'Still open'}
            />
          </dl>
          {description && <p className="wrap-anywhere whitespace-pre-wrap">{description}</p>}
          {client_summary && (
            <p className="wrap-anywhere whitespace-pre-wrap text-muted-foreground">
              For the client: {client_summary}
            </p>
          )}
        </Card>
        <MatterParties matter={matter} />
      </div>
      <NextSteps matter={matter} />
    </div>
  )
}
