/*
 * Puts the last stretch of a round on one page: figures for time and money, the milestones beside
 * the soft commitments, and the workstreams below. The round's totals come from useFundraiseState,
 * the milestones and workstreams from their registers in plan.ts. Milestones sorts its rows and
 * picks the current one for MilestoneRow to mark. WorkstreamHead sums up the tasks that
 * WorkstreamBody lists, and a status picked in the body is written through heldItems into the
 * tasks of that workstream.
 */
import { useMemo } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { Select } from '#core/ui/Select.tsx'
import { heldItems } from '../../parts/heldItems.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { daysToClose, weeksToClose } from '../countdown.ts'
import { MilestoneRow } from './MilestoneRow.tsx'
import {
  type CloseWorkstream,
  milestones,
  progressOf,
  WORKSTREAM_STATUSES,
  workstreams,
} from './plan.ts'
import { SoftCommitments } from './SoftCommitments.tsx'

/** The last stretch of the round: the days, the work and the promises. */
export default function DealRoomWarRoom() {
  const { activeRound, now, totalCommitted, progressPercent } = useFundraiseState()
  const { short } = useMoney()
  const { day } = useNotation()
  // May be unset. The first figure then shows a dash and says so, and the countdown functions
  // aren't called.
  const { targetCloseDate } = activeRound
  // The missing amount stops at zero: with a target of 2 million and 2.5 million committed, it
  // shows 0 and not a negative sum. The percentage has no such limit here; progressPercent is just
  // rounded.
  return (
    <>
      <FigureRow>
        <Figure
          label="To the close"
          value={targetCloseDate ? counted(daysToClose(now, targetCloseDate), 'day') : '—'}
          detail={
            targetCloseDate
              ? `${counted(weeksToClose(now, targetCloseDate), 'week')}, on ${day(targetCloseDate)}`
              : 'No day was set'
          }
        />
        <Figure
          label="Committed"
          value={short(totalCommitted)}
          detail={`${Math.round(progressPercent)}% of ${short(activeRound.targetAmount)}`}
        />
        <Figure
          label="Missing"
          value={short(Math.max(0, activeRound.targetAmount - totalCommitted))}
          detail="Until the round is full"
        />
      </FigureRow>
      <div className="grid grid-cols-1 items-start gap-4 @4xl/view:grid-cols-2">
        <SecondOfferContext value>
          <Milestones />
          <SoftCommitments />
        </SecondOfferContext>
      </div>
      <OpenEntries
        title="Workstreams"
        register={workstreams}
        head={(row) => <WorkstreamHead row={row} />}
        body={(row) => <WorkstreamBody row={row} />}
      />
    </>
  )
}

function Milestones() {
  const { rows, add, menuOf, emptyState, dialog } = useEntryEditor(milestones)
  // Copied before sorting, because sort works in place and the rows belong to the editor hook. The
  // days are compared with <, so the order is right only while Day values sort as the calendar
  // does.
  const inOrder = useMemo(
    () => [...rows].sort((a, b) => (a.targetDate < b.targetDate ? -1 : 1)),
    [rows],
  )
  // The earliest milestone that isn't reached, even if its day has passed. Of three in a row with
  // the first done, it is the second; once all are done it is undefined and no row is marked. The
  // rows are matched to it by identity, which works because it is taken from inOrder itself.
  const current = inOrder.find(({ isDone }) => !isDone)
  return (
    <Panel
      title="Milestones"
      aside={rows.length > 0 && add.available && <CommandButton command={add} size="sm" />}
    >
      {rows.length === 0 ? (
        emptyState()
      ) : (
        <ol className="ml-2.5 flex flex-col gap-1 border-l">
          {inOrder.map((milestone) => (
            <MilestoneRow
              key={milestone.id}
              milestone={milestone}
              isCurrent={milestone === current}
              menu={menuOf(milestone)}
            />
          ))}
        </ol>
      )}
      {dialog}
    </Panel>
  )
}

/**
 * The badge shows the status stored on the workstream, the bar what its tasks say. Neither follows
 * from the other, so a workstream may read Not Started while its bar stands at 50%.
 */
function WorkstreamHead({ row: { name, status, owner, tasks = [] } }: { row: CloseWorkstream }) {
  // In percent, hence the division by 100 for the bar. Two of three tasks make 67 and the primary
  // colour, three of four make 75 and the success colour, and anything below 40 stays muted.
  const progress = progressOf(tasks)
  // Counts complete alone, as progressOf does, so the count and the percentage speak of the same
  // tasks.
  const done = tasks.filter((task) => task.status === 'complete').length
  return (
    <RowHead
      title={
        <span className="flex items-center gap-2">
          <span className="truncate">{name}</span>
          <LookBadge look={lookOf(WORKSTREAM_STATUSES, status)} />
        </span>
      }
      detail={
        <>
          {owner && `Owner: ${owner} · `}
          {done}/{tasks.length} tasks
        </>
      }
    >
      <span className="flex w-28 items-center gap-2">
        <Bar
          fraction={progress / 100}
          color={
            progress >= 70
              ? 'var(--success)'
              : progress >= 40
                ? 'var(--primary)'
                : 'var(--muted-foreground)'
          }
        />
        <span className="font-normal text-xs tabular-nums">{progress}%</span>
      </span>
    </RowHead>
  )
}

/**
 * Built once when the module loads, since the choices are the same for each task.
 */
const statusOptions = Object.entries(WORKSTREAM_STATUSES).map(([value, { label }]) => ({
  value,
  label,
}))

function WorkstreamBody({ row: { id, tasks = [], blockers = [] } }: { row: CloseWorkstream }) {
  const { canEdit, today } = useFundraiseState()
  const { shortDay } = useNotation()
  // Bound to the tasks of this one workstream, so the select changes a single task by its id. The
  // key has to stay the same as that of the tasks field in the register.
  const held = heldItems(workstreams.records as never, id, 'tasks', tasks)
  // Stands after the hooks, which React needs to run in the same order on each render. Blockers
  // without tasks still get a body.
  if (tasks.length + blockers.length === 0) return null
  return (
    <div className="flex flex-col gap-3">
      <ul className="flex flex-col gap-1">
        {tasks.map((task) => {
          // A status that the table doesn't know is drawn as not_started, and the icon has a
          // default of its own in case the look has none. The capital letter in Icon is needed for
          // JSX to take it as a component.
          const { icon: Icon = WORKSTREAM_STATUSES.not_started!.icon, color } =
            WORKSTREAM_STATUSES[task.status] ?? WORKSTREAM_STATUSES.not_started!
          // A due date takes the warning colour when it lies before today and the task isn't
          // complete, so one due today is still on time. An empty date is falsy: its span is left
          // out, and it can't pass for overdue.
          return (
            <li
              key={task.id}
              className={cn(
                'flex flex-wrap items-center gap-x-3 gap-y-1 rounded-md bg-accent/50 px-3 py-1.5',
                task.status === 'complete' && 'bg-success-tint',
                task.status === 'blocked' && 'bg-destructive-tint',
              )}
            >
              <Icon aria-hidden className={cn('size-4 shrink-0', color)} />
              <span
                className={cn(
                  'min-w-0 flex-1 @max-xl/view:basis-4/5',
                  task.status === 'complete' && 'text-muted-foreground line-through',
                )}
              >
                {task.task}
              </span>
              <span className="@max-xl/view:ml-7 text-muted-foreground text-xs">
                {task.assignee}
              </span>
              {task.dueDate && (
                <span
                  className={cn(
                    'shrink-0 text-xs tabular-nums',
                    task.status !== 'complete' && task.dueDate < today
                      ? 'text-destructive'
                      : 'text-muted-foreground',
                  )}
                >
                  {shortDay(task.dueDate)}
                </span>
              )}
              {canEdit && (
                <Select
                  size="sm"
                  aria-label={`Status of “${task.task}”`}
                  className="ml-auto w-32"
                  options={statusOptions}
                  value={task.status}
                  onValueChange={(status) => void held.change(task.id, 'status', status)}
                />
              )}
            </li>
          )
        })}
      </ul>
      {blockers.length > 0 && (
        <section className="rounded-md bg-destructive-tint px-3 py-2">
          <p className="font-medium text-2xs text-destructive uppercase tracking-wide">
            ⚠️ Blockers
          </p>
          <ul>
            {blockers.map((blocker) => (
              <li key={blocker}>• {blocker}</li>
            ))}
          </ul>
        </section>
      )}
    </div>
  )
}
