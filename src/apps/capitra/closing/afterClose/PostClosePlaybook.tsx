/*
 * Lays the post-close actions out along the ninety days that follow the closing date of the active
 * round. Entries come from the postCloseActions register through OpenEntries, which receives
 * functions for the summary, the phase groups and the parts of a row. Ticking a checkbox writes to
 * the same register's records. Without a closing date the list still works, but headings show
 * plain day ranges and no phase is marked as current.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { addDays, daysBetween } from '#lib/day.ts'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useBeginWith } from '../../parts/useBeginWith.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { POST_CLOSE_CATEGORIES, POST_CLOSE_PHASES, postCloseActions } from './postClose.ts'
import { usualActions } from './usualActions.ts'

/** The first ninety days after the money arrived. */
export default function PostClosePlaybook() {
  const { activeRound, today, canEdit } = useFundraiseState()
  const { shortDay } = useNotation()
  const { closedDate } = activeRound
  // Stays empty while the round has no closing date, so each use below checks closedDate first. At
  // 35 the title reads Day 35 of 90 and the phase from 31 to 60 gets the Now badge. At 120 the
  // title stops at Day 90 and no phase is marked, because the badge compares the uncapped number.
  const dayNumber = closedDate && daysBetween(closedDate, today)
  return (
    <OpenEntries
      register={postCloseActions}
      offer={useBeginWith(postCloseActions, usualActions, 'Begin with a plan for 90 days')}
      summary={(rows) => {
        // Progress counts the rows handed in by OpenEntries: 3 done of 12 fills a quarter of the
        // bar.
        const done = rows.filter(({ isDone }) => isDone).length
        return (
          <Panel
            title={
              closedDate
                ? `Day ${Math.min(90, Number(dayNumber))} of 90`
                : 'Begins on the day of the close'
            }
            aside={`${done} of ${rows.length} done`}
          >
            <Bar fraction={done / rows.length} color="var(--success)" className="h-2" />
          </Panel>
        )
      }}
      groups={(rows) =>
        Object.entries(POST_CLOSE_PHASES).map(([phase, { label, range, from, until }]) => ({
          key: phase,
          heading: (
            <GroupHeading
              aside={
                closedDate
                  ? `${shortDay(addDays(closedDate, from))} to ${shortDay(addDays(closedDate, until))}`
                  : range
              }
            >
              {label}
              {closedDate && Number(dayNumber) >= from && Number(dayNumber) <= until && (
                <Badge tone="success" className="ml-2">
                  Now
                </Badge>
              )}
            </GroupHeading>
          ),
          rows: rows.filter((row) => row.phase === phase),
        }))
      }
      lead={({ id, title, isDone }) => (
        <Checkbox
          aria-label={`${title} is done`}
          checked={isDone}
          disabled={!canEdit}
          onCheckedChange={(isOn) => postCloseActions.records.update({ id, isDone: isOn } as never)}
        />
      )}
      head={({ title, category, owner, isDone }) => (
        <RowHead
          title={
            <span className={cn(isDone && 'text-muted-foreground line-through')}>{title}</span>
          }
        >
          <span className="truncate font-normal text-muted-foreground text-xs">{owner}</span>
          <LookBadge look={lookOf(POST_CLOSE_CATEGORIES, category)} />
        </RowHead>
      )}
      body={({ details }) => details && <p className="whitespace-pre-line">{details}</p>}
    />
  )
}
