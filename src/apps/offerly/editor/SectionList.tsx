/*
 * Shows the sections of one page as a list to open, pick and reorder, and runs commands on the
 * picked ones. Ticked ids live in the component's own state, but the commands work on those that
 * also occur in the current rows. Publishing, taking off and deleting go to the section records
 * and empty the selection once they succeed. Which section is open is decided outside: a click
 * reports its id through onOpen, and shownId comes back to mark the row.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowDownToLine, Globe, MessageSquare, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { plural } from '#lib/text.ts'
import type { PageKey } from '../parts/pages.ts'
import { useOfferly } from '../parts/useOfferly.ts'
import {
  commentCounts,
  deleteSections,
  orderSections,
  publish,
  type Section,
  takeOff,
} from '../records/sections.ts'
import { sectionState } from './sectionState.ts'

/**
 * Rows belong to the given page, while add is the command offered at the foot as long as nothing
 * is picked. An undefined shownId marks no row.
 */
interface SectionListProps {
  page: PageKey
  rows: Section[]
  shownId: string | undefined
  add: Command
  onOpen: (id: string) => void
}

/** The sections in the order in which visitors read them. */
export function SectionList({ page, rows, shownId, add, onOpen }: SectionListProps) {
  const { workspaceId, canEdit } = useOfferly()
  const { data: counts } = useQuery(commentCounts(workspaceId, page))
  const [chosen, setChosen] = useState<readonly string[]>([])
  // Picked ids in row order, without those whose row has gone. With rows a, b, c and chosen c, x,
  // a this gives a, c, so count and commands never include a section that isn't listed.
  const ids = rows.map(({ id }) => id).filter((id) => chosen.includes(id))
  const clear = () => setChosen([])
  // One moment for the whole render, so two rows can't be judged by different clocks. Labels move
  // on with the next render, not by themselves.
  const now = Date.now()

  const commands: Command[] = [
    {
      id: 'offerly.sections.publish',
      label: 'Publish',
      icon: Globe,
      // A falsy answer from publish keeps the selection, so the same sections can be tried again.
      run: async () => void ((await publish(ids)) && clear()),
    },
    {
      id: 'offerly.sections.takeOff',
      label: 'Take off',
      icon: ArrowDownToLine,
      // Clearing waits for the promise, so a rejected call leaves the ticks in place.
      run: () => takeOff(ids).then(clear),
    },
    {
      id: 'offerly.sections.delete',
      label: 'Delete',
      icon: Trash2,
      run: async () => {
        // Declining ends here with the selection untouched.
        const agreed = await confirm({
          title: `Delete ${plural(ids.length, 'section')}?`,
          description: 'Their texts and comments go with them, also for visitors.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (agreed) await deleteSections(ids).then(clear)
      },
    },
  ]

  // Draws one row for both lists below. Only the sortable list has a handle to pass in; the plain
  // list leaves it out.
  const line = (section: Section, handle?: ReactNode) => {
    const { id, title } = section
    const { label, tone } = sectionState(section, now)
    // Undefined until the counts have arrived, or for a section that has none, and then no comment
    // mark is drawn.
    const open = counts?.get(id)
    return (
      <div
        className={cn(
          'group flex items-center gap-1 rounded-md px-1 hover:bg-accent/60',
          id === shownId && 'bg-accent',
        )}
      >
        {handle}
        {canEdit && (
          <Checkbox
            aria-label={`Select ${title}`}
            checked={chosen.includes(id)}
            onCheckedChange={(isChosen) =>
              setChosen(isChosen ? [...chosen, id] : chosen.filter((other) => other !== id))
            }
          />
        )}
        <button
          type="button"
          aria-current={id === shownId || undefined}
          onClick={() => onOpen(id)}
          className="min-w-0 flex-1 rounded-md px-1.5 py-1.5 text-left"
        >
          <span dir="auto" className="block truncate font-medium">
            {title}
          </span>
          <span className="flex items-center gap-2 text-muted-foreground text-xs">
            <StatusBadge tone={tone}>{label}</StatusBadge>
            {open && (
              <span className="ml-auto flex shrink-0 items-center gap-1 tabular-nums">
                <MessageSquare aria-hidden className="size-3" />
                {open}
                <span className="sr-only"> open comments</span>
              </span>
            )}
          </span>
        </button>
      </div>
    )
  }

  // Editors get the sortable list, everybody else a plain one without checkboxes. A new order is
  // stored only if there is a workspaceId. The selection bar takes the place of the add button
  // while ids has entries.
  return (
    <section
      aria-label="Sections"
      className="flex w-72 shrink-0 flex-col border-r max-lg:w-60 max-md:w-full max-md:border-r-0"
    >
      <div className="min-h-0 flex-1 overflow-y-auto p-2">
        {canEdit ? (
          <SortableList
            items={rows}
            itemId={({ id }) => id}
            itemName={({ title }) => title}
            onReorder={(ordered) => workspaceId && orderSections(workspaceId, ordered)}
            className="gap-0.5"
          >
            {line}
          </SortableList>
        ) : (
          <ul className="flex flex-col gap-0.5">
            {rows.map((section) => (
              <li key={section.id}>{line(section)}</li>
            ))}
          </ul>
        )}
      </div>
      {ids.length > 0 ? (
        <SelectionBar count={ids.length} commands={commands} onClear={clear} />
      ) : (
        canEdit && (
          <div className="border-t p-2">
            <CommandButton command={add} variant="ghost" className="w-full justify-start" />
          </div>
        )
      )}
    </section>
  )
}
