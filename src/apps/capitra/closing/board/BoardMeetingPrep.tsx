import { CalendarPlus, FileText } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'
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
  agenda,
  agendaStatuses,
  agendaTypes,
  BOARD_PREP_ITEM_STATUSES,
  BOARD_PREP_PRIORITIES,
  type BoardPrepAgendaItem,
  preparationStatus,
  preparations,
} from './agenda.ts'

/** The next board meeting: its agenda, and what has to be ready. */
export default function BoardMeetingPrep() {
  const { scopeId, today } = useFundraiseState()
  const { open } = useFrame()
  const { rows } = boardMeetings.records.useList(scopeId)
  const next = rows
    .filter(({ status, date }) => status === 'scheduled' && date >= today)
    .sort((a, b) => (a.date < b.date ? -1 : 1))[0]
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

const byOrder = <Row extends BoardPrepAgendaItem>(rows: readonly Row[]) =>
  [...rows].sort((a, b) => a.order - b.order)

function Preparation({ meeting }: { meeting: BoardMeeting }) {
  const { today, scopeId } = useFundraiseState()
  const { day, shortDay } = useNotation()
  const registers = useMemo(() => {
    const values = { meetingId: meeting.id }
    return {
      agenda: { ...agenda, records: recordsWith(agenda.records, values) },
      preparations: { ...preparations, records: recordsWith(preparations.records, values) },
    }
  }, [meeting.id])
  const { rows: items } = registers.agenda.records.useList(scopeId)
  const { rows: things } = registers.preparations.records.useList(scopeId)
  const ready = things.filter(({ status }) => status === 'completed' || status === 'waived').length
  const withPlace = useMemo(
    () => ({
      ...registers.agenda,
      fields: agenda.fields.map((field) =>
        field.key === 'order'
          ? { ...field, initial: String(Math.max(0, ...items.map(({ order }) => order)) + 1) }
          : field,
      ),
    }),
    [registers.agenda, items],
  )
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
      <OpenEntries
        title="Agenda"
        register={withPlace}
        arrange={byOrder}
        head={({ order, title, presenter, duration, type, status }) => {
          const look = agendaTypes[type] ?? agendaTypes.info!
          return (
            <RowHead
              lead={
                <>
                  <span className="w-5 text-right font-semibold text-success tabular-nums">
                    {order}
                  </span>
                  <look.icon
                    aria-label={look.label}
                    className={cn('size-4 shrink-0', look.color)}
                  />
                </>
              }
              title={title}
              detail={[presenter, `${duration} min`].filter(Boolean).join(' · ')}
            >
              <LookBadge look={lookOf(agendaStatuses, status)} />
            </RowHead>
          )
        }}
        body={({ preReadDoc, notes }) =>
          (preReadDoc || notes) && (
            <div className="flex flex-col gap-2">
              {preReadDoc && (
                <p className="flex items-center gap-2 text-primary">
                  <FileText aria-hidden className="size-4" />
                  {preReadDoc}
                </p>
              )}
              {notes && <p className="whitespace-pre-line">{notes}</p>}
            </div>
          )
        }
      />
      <OpenEntries
        title="To prepare"
        register={registers.preparations}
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
