/*
 * Shows and edits the agenda of one meeting in running order. useAgenda ties the agenda records to
 * the meeting and reads them; MeetingAgenda puts those records into a copy of the register and
 * passes it to OpenEntries. The items are read here as well because the form's suggestion for the
 * next place depends on them. The hook is exported so that figures elsewhere can count the same
 * items.
 */
import { FileText } from 'lucide-react'
import { useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { recordsWith } from '../../parts/recordsWith.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { agenda, agendaStatuses, agendaTypes, type BoardPrepAgendaItem } from './agenda.ts'

/**
 * Sorts a copy, because sort works in place and the rows are passed in as readonly.
 */
const byOrder = <Row extends BoardPrepAgendaItem>(rows: readonly Row[]) =>
  [...rows].sort((a, b) => a.order - b.order)

export function useAgenda(meetingId: string) {
  const { scopeId } = useFundraiseState()
  // Without the memo each render would make a new records object, and the register memoized on it
  // below would be rebuilt each time too.
  const records = useMemo(() => recordsWith(agenda.records, { meetingId }), [meetingId])
  return { records, items: records.useList(scopeId).rows }
}

/** What a board meeting goes through, in its order. */
export function MeetingAgenda({ meetingId }: { meetingId: string }) {
  const { records, items } = useAgenda(meetingId)
  // Suggests the place after the highest one: places 1, 2 and 5 suggest 6, so gaps are not filled.
  // The 0 in Math.max covers the empty agenda, which starts at 1; without it the result would be
  // -Infinity. The suggestion is a string like the other initial values, and it moves on when the
  // items change.
  const register = useMemo(
    () => ({
      ...agenda,
      records,
      fields: agenda.fields.map((field) =>
        field.key === 'order'
          ? { ...field, initial: String(Math.max(0, ...items.map(({ order }) => order)) + 1) }
          : field,
      ),
    }),
    [records, items],
  )
  return (
    <OpenEntries
      title="Agenda"
      register={register}
      arrange={byOrder}
      head={({ order, title, presenter, duration, type, status }) => {
        // An unknown type is drawn as information, as the row needs an icon to render.
        const look = agendaTypes[type] ?? agendaTypes.info!
        return (
          <RowHead
            lead={
              <>
                <span className="w-5 text-right font-semibold text-success tabular-nums">
                  {order}
                </span>
                <look.icon aria-label={look.label} className={cn('size-4 shrink-0', look.color)} />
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
  )
}
