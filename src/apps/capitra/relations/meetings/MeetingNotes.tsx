/*
 * Lists the meeting notes as entries that open: a head with the investor, the summary, the open
 * tasks, the kind and the day, and a body with the whole note. The register first passes through
 * useWithInvestors, and its entries are arranged with the newest first. Ticking off tasks is left
 * to ActionItems, which works on the records of the same register.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { plural } from '#lib/text.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { NoteBox, Points } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useWithInvestors } from '../../parts/useWithInvestors.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { ActionItems } from './ActionItems.tsx'
import { type HeldNote, meetingKinds, meetingNotes } from './meetingNotes.ts'

/**
 * Sorts a copy, since sort changes its array in place and the given one is read-only. Dates are
 * compared as text, which works because they start with year, month and day: 2025-03-10 is placed
 * before 2025-03-09.
 */
const newestFirst = <Note extends HeldNote>(notes: readonly Note[]) =>
  [...notes].sort((a, b) => (a.date < b.date ? 1 : -1))

/** What was said in each meeting, and what is still to do after it. */
export default function MeetingNotes() {
  const { investorOf } = useFundraiseState()
  const { day } = useNotation()
  return (
    <OpenEntries
      register={useWithInvestors(meetingNotes)}
      arrange={newestFirst}
      head={({ investorId, date, type, summary, actionItems = [] }) => {
        // A note holds only the investor's id, so name and firm are looked up here. An id that
        // leads to nobody still gets a heading.
        const investor = investorOf(investorId)
        // Counts the tasks not yet done: with one of three ticked this gives 2. At 0 the badge is
        // left out.
        const open = actionItems.filter(({ done }) => !done).length
        // The date may be a plain day or a full moment, as in the sample notes; its first ten
        // characters are the day either way.
        return (
          <RowHead
            title={
              <>
                {investor?.name ?? 'Somebody who is gone'}{' '}
                <span className="font-normal text-muted-foreground">{investor?.firm}</span>
              </>
            }
            detail={summary}
          >
            {open > 0 && <Badge tone="warning">{plural(open, 'thing')} to do</Badge>}
            <LookBadge look={lookOf(meetingKinds, type)} />
            <span className="whitespace-nowrap sm:w-24 sm:text-right font-normal text-muted-foreground text-xs">
              {day(date.slice(0, 10))}
            </span>
          </RowHead>
        )
      }}
      body={(note) => (
        <div className="flex flex-col gap-3">
          <p className="whitespace-pre-line">{note.summary}</p>
          <div className="grid grid-cols-1 gap-3 @3xl/view:grid-cols-2">
            {note.keyTakeaways?.length > 0 && (
              <NoteBox title="Key takeaways" hue="emerald">
                <Points items={note.keyTakeaways} />
              </NoteBox>
            )}
            {note.objections?.length > 0 && (
              <NoteBox title="Objections" hue="rose">
                <Points items={note.objections} />
              </NoteBox>
            )}
          </div>
          <ActionItems note={note} />
          {note.tags?.length > 0 && (
            <p className="flex flex-wrap gap-1">
              {note.tags.map((tag) => (
                <Badge key={tag}>{tag}</Badge>
              ))}
            </p>
          )}
        </div>
      )}
    />
  )
}
