/*
 * Finds the next scheduled board meeting and shows what it needs: its date, its agenda and the
 * things to prepare. The page component only picks the meeting or offers the way to the board;
 * Preparation does the rest for that one meeting. Agenda and preparations are stored apart and
 * tied to it by its id. The figures on top are counted from the same records that the lists below
 * show.
 */
import { CalendarPlus } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { daysBetween } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { type BoardMeeting, boardMeetings } from '../../board/records.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { recordsWith } from '../../parts/recordsWith.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import {
  BOARD_PREP_ITEM_STATUSES,
  BOARD_PREP_PRIORITIES,
  preparationStatus,
  preparations,
} from './agenda.ts'
import { MeetingAgenda, useAgenda } from './MeetingAgenda.tsx'

/** The next board meeting: its agenda, and what has to be ready. */
export default function BoardMeetingPrep() {
  const { scopeId, today } = useFundraiseState()
  const { open } = useFrame()
  const { rows } = boardMeetings.records.useList(scopeId)
  // A meeting held today still counts as next, while past or unscheduled ones drop out. The filter
  // makes a new array, so the sort leaves rows alone. If nothing remains, the first element is
  // undefined and the empty state appears.
  const next = rows
    .filter(({ status, date }) => status === 'scheduled' && date >= today)
    .sort((a, b) => (a.date < b.date ? -1 : 1))[0]
  // The key makes React build Preparation afresh when another meeting becomes the next one, so no
  // local state carries over.
  if (next) return <Preparation key={next.id} meeting={next} />
  return (
    <EmptyState
      icon={CalendarPlus}
      title="No board meeting is planned"
      description="Plan the next one, then prepare it here."
      actionLabel="Open the board"
      onAction={() => open('board/management')}
      className="m-auto"
    />
  )
}

function Preparation({ meeting }: { meeting: BoardMeeting }) {
  const { today, scopeId } = useFundraiseState()
  const { day, shortDay } = useNotation()
  // MeetingAgenda calls the same hook for its list; here the items only feed the number and the
  // total of minutes, so items of 15, 30 and 20 give 65 min.
  const { items } = useAgenda(meeting.id)
  // The register as defined, but with its records tied to this meeting. It is memoized so that the
  // register and its records stay the same objects between renders and change only with the
  // meeting.
  const toPrepare = useMemo(
    () => ({
      ...preparations,
      records: recordsWith(preparations.records, { meetingId: meeting.id }),
    }),
    [meeting.id],
  )
  const { rows: things } = toPrepare.records.useList(scopeId)
  // Waived things count as ready, since nobody has to do them any more: two completed, one waived
  // and one pending give 3/4.
  const ready = things.filter(({ status }) => status === 'completed' || status === 'waived').length
  return (
    <>
      <FigureRow>
        <Figure
          label={meeting.title}
          value={day(meeting.date)}
          detail={[meeting.time, meeting.location].filter(Boolean).join(', ')}
        />
        <Figure label="In" value={counted(daysBetween(today, meeting.date), 'day')} />
        <Figure
          label="Agenda"
          value={`${sum(items.map(({ duration }) => duration))} min`}
          detail={counted(items.length, 'item')}
        />
        <Figure label="Prepared" value={`${ready}/${things.length}`} />
      </FigureRow>
      <MeetingAgenda meetingId={meeting.id} />
      <OpenEntries
        title="To prepare"
        register={toPrepare}
        head={(thing) => (
          <RowHead title={thing.title}>
            <span className="truncate font-normal text-muted-foreground text-xs">
              {[thing.owner, thing.dueDate && shortDay(thing.dueDate)].filter(Boolean).join(' · ')}
            </span>
            <LookBadge look={lookOf(BOARD_PREP_PRIORITIES, thing.priority)} />
            <LookBadge look={lookOf(BOARD_PREP_ITEM_STATUSES, preparationStatus(thing, today))} />
          </RowHead>
        )}
      />
    </>
  )
}
