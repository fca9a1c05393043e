/*
 * Shows the closing checklist phase by phase, with the wire tracker beneath it. useEntryEditor
 * supplies the query, the add command, the row menus and the dialog for the task register, and the
 * tasks are then split by phase with a progress rate for each. A click on a task's icon bypasses
 * the dialog and writes the new status straight to the records. The tracker and the dialog stand
 * outside the query view, so they do not depend on the checklist having loaded or holding tasks.
 */
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useBeginWith } from '../../parts/useBeginWith.ts'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { WireTracker } from '../commitments/WireTracker.tsx'
import {
  type CloseChecklistItem,
  closeChecklistPhases,
  closeTaskStatuses,
  closeTasks,
} from './closeTasks.ts'
import { usualCloseTasks } from './usualCloseTasks.ts'

/** What is left to do until the round is closed, and whose money is missing. */
export default function RoundCloseOps() {
  // One editor serves the whole page, so dialog has to be rendered once, at the end, for the add
  // command and the menus to have somewhere to open.
  const { query, add, menuOf, emptyState, dialog } = useEntryEditor(closeTasks)
  // Handed to the empty state, so the usual tasks are offered only while there are none. The add
  // button in the section's head waits for the first task.
  const begin = useBeginWith(closeTasks, usualCloseTasks, 'Begin with the usual tasks')
  // Holds the phases that were folded, not the open ones, so that each phase starts open. It is
  // local state and is gone when the page is left.
  const [closed, setClosed] = useState<readonly string[]>([])
  return (
    <>
      <Section
        title="Checklist"
        actions={
          query.data?.length && add.available ? (
            <CommandButton command={add} variant="default" />
          ) : undefined
        }
      >
        <QueryView query={query} empty={emptyState(begin)}>
          {(tasks) => (
            <ul className="flex flex-col gap-3">
              {Object.entries(closeChecklistPhases).map(([phase, { label, icon: Icon, color }]) => {
                // Phases come from the table rather than from the tasks, so a phase without tasks
                // still shows its card, with 0/0.
                const own = tasks.filter((task) => task.phase === phase)
                const done = own.filter(({ status }) => status === 'done').length
                // Whole percent, used for both text and bar: one of three done gives 33% and a bar
                // at 0.33. An empty phase is 0, since 0 / 0 would be NaN.
                const rate = own.length > 0 ? Math.round((done / own.length) * 100) : 0
                return (
                  <li key={phase}>
                    <Card className="py-2">
                      <Collapsible
                        open={!closed.includes(phase)}
                        onOpenChange={(isOpen) =>
                          setClosed(
                            isOpen ? closed.filter((one) => one !== phase) : [...closed, phase],
                          )
                        }
                        title={
                          <span className="flex flex-1 items-center gap-3">
                            <Icon aria-hidden className={cn('size-4 shrink-0', color)} />
                            <span className="min-w-0 flex-1">
                              {label}
                              <span className="block font-normal text-muted-foreground text-xs">
                                {done}/{own.length} completed
                              </span>
                            </span>
                            <Bar fraction={rate / 100} color="var(--success)" className="w-20" />
                            <span className="w-10 text-right font-normal tabular-nums">
                              {rate}%
                            </span>
                          </span>
                        }
                      >
                        <ul className="divide-y">
                          {own.map((task) => (
                            <CloseTaskRow key={task.id} task={task} menu={menuOf(task)} />
                          ))}
                        </ul>
                      </Collapsible>
                    </Card>
                  </li>
                )
              })}
            </ul>
          )}
        </QueryView>
      </Section>
      <WireTracker />
      {dialog}
    </>
  )
}

interface CloseTaskRowProps {
  task: CloseChecklistItem
  /**
   * Built by the page's editor and passed in, so that the row needs no editor or dialog of its
   * own.
   */
  menu: React.ReactNode
}

/**
 * One task, with a status icon that doubles as its checkbox. It reads canEdit itself and disables
 * the button for someone who may only look.
 */
function CloseTaskRow({ task, menu }: CloseTaskRowProps) {
  const { canEdit, today } = useFundraiseState()
  const { shortDay } = useNotation()
  const { id, title, description, category, assignee, dueDate, status } = task
  // An unknown status gets the icon and color of open, so the button still has something to draw.
  // The default on icon covers an entry that has none of its own.
  const { icon: Icon = closeTaskStatuses.open!.icon, color } =
    closeTaskStatuses[status] ?? closeTaskStatuses.open!
  // Steers the toggle: whatever is not done becomes done, and done goes back to open. A status in
  // between is not remembered, so ticking and unticking such a task leaves it open.
  const isDone = status === 'done'
  // The due day turns red only once it has passed and the task is not done; a task due today stays
  // muted. The badge at the end drops its icon, because the button in front already shows it.
  return (
    <li className="flex items-center gap-3 py-1">
      <button
        type="button"
        disabled={!canEdit}
        aria-label={isDone ? `Open “${title}” again` : `Mark “${title}” as done`}
        className={cn('finger-room shrink-0', color)}
        onClick={() =>
          void closeTasks.records.update({ id, status: isDone ? 'open' : 'done' } as never)
        }
      >
        <Icon aria-hidden className="size-4" />
      </button>
      <div className="min-w-0 flex-1">
        <RowHead
          title={<span className={cn(isDone && 'text-muted-foreground')}>{title}</span>}
          detail={description}
        >
          {category && <Badge className="@max-2xl/view:hidden">{category}</Badge>}
          <span className="truncate text-muted-foreground text-xs">{assignee}</span>
          {dueDate && (
            <span
              className={cn(
                'shrink-0 text-xs tabular-nums',
                !isDone && dueDate < today ? 'text-destructive' : 'text-muted-foreground',
              )}
            >
              {shortDay(dueDate)}
            </span>
          )}
          <LookBadge look={{ ...lookOf(closeTaskStatuses, status), icon: undefined }} />
        </RowHead>
      </div>
      {menu}
    </li>
  )
}
