/*
 * Shows the questions of a form as a sortable list whose rows can be selected, dragged, duplicated
 * and deleted. The questions and the functions that change them come from the object useQuestions
 * returns, while the selection belongs to the caller: it comes in as active and goes out through
 * onSelect. A row gets callbacks already bound to its question and passes two of them on to one
 * set of menu entries. Reading only is expressed by what is left out: the handle is null and
 * onDuplicate is undefined, and a row without onDuplicate has no menu.
 */
import { Copy, Ellipsis, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { ContextMenu, DropdownMenu, MenuSeparator } from '#core/ui/Menu.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import type { FormQuestion } from '#lib/forms/form.ts'
import { TypeTile } from '../parts/TypeTile.tsx'
import type { Questions } from './useQuestions.ts'

/** What an item is called where its author has not named it. */
export const questionName = (question: FormQuestion, place: number): string =>
  question.title || `Question ${place + 1}`

/**
 * With active undefined, or an id that isn't in the list, no row is marked.
 */
interface QuestionListProps {
  questions: Questions
  active: string | undefined
  onSelect: (id: string | undefined) => void
}

/** All questions in their order. */
export function QuestionList({ questions, active, onSelect }: QuestionListProps) {
  const { questions: items, isReadOnly, reorder, duplicate, remove } = questions
  // The callbacks below take a question and no index, so places are looked up by id. The lookups
  // end in "!" because SortableList is given the very items the map is built from. Places count
  // from 0: the third question has place 2 and shows as 3.
  const placeOf = new Map(items.map(({ id }, place) => [id, place]))
  // Duplicating selects the copy at once, because duplicate returns the id of the new question and
  // that goes straight to onSelect.
  return (
    <SortableList
      items={items}
      itemId={({ id }) => id}
      itemName={(question) => questionName(question, placeOf.get(question.id)!)}
      onReorder={reorder}
      className="gap-0.5"
    >
      {(question, handle) => (
        <QuestionListItem
          question={question}
          position={placeOf.get(question.id)!}
          isActive={question.id === active}
          handle={isReadOnly ? null : handle}
          onSelect={() => onSelect(question.id)}
          onDuplicate={isReadOnly ? undefined : () => onSelect(duplicate(question.id))}
          onRemove={() => remove(question.id)}
        />
      )}
    </SortableList>
  )
}

interface QuestionListItemProps {
  question: FormQuestion
  position: number
  isActive: boolean
  handle: ReactNode
  onSelect: () => void
  /** Missing where the form is only read. */
  onDuplicate?: () => void
  /**
   * Only the menu entries call this, so it can't be reached where onDuplicate is missing.
   */
  onRemove: () => void
}

function QuestionListItem(props: QuestionListItemProps) {
  const { question, position, isActive, handle, onSelect, onDuplicate, onRemove } = props
  const name = questionName(question, position)
  const row = (
    <div
      className={cn(
        'group/row relative flex h-9 items-center gap-1.5 rounded-md pr-1 pl-1',
        isActive
          ? 'bg-primary-tint before:absolute before:inset-y-2 before:left-0 before:w-0.5 before:rounded-full before:bg-primary'
          : 'hover:bg-accent',
      )}
    >
      {handle}
      <button
        type="button"
        aria-current={isActive || undefined}
        onClick={onSelect}
        className="flex h-full min-w-0 flex-1 items-center gap-2 text-left"
      >
        <span className="w-4 shrink-0 text-right text-muted-foreground text-xs tabular-nums">
          {position + 1}
        </span>
        <TypeTile type={question.type} />
        <span className="truncate" title={name}>
          {name}
        </span>
      </button>
      {onDuplicate && (
        <DropdownMenu
          align="end"
          trigger={
            <IconButton
              icon={Ellipsis}
              size="icon-sm"
              label={`More for ${name}`}
              className="absolute right-1 bg-card not-group-hover/row:out-of-sight"
            />
          }
        >
          <Entries onDuplicate={onDuplicate} onRemove={onRemove} />
        </DropdownMenu>
      )}
    </div>
  )
  // The menu behind the ellipsis button and the context menu around the row hold the same entries.
  // A row that is only read is returned bare, so neither exists there.
  if (!onDuplicate) return row
  return (
    <ContextMenu target={row}>
      <Entries onDuplicate={onDuplicate} onRemove={onRemove} />
    </ContextMenu>
  )
}

/**
 * Both menus render this component, so a change to labels, order or icons here shows in both.
 */
function Entries({ onDuplicate, onRemove }: { onDuplicate: () => void; onRemove: () => void }) {
  const duplicate: Command = {
    id: 'question.duplicate',
    label: 'Duplicate',
    icon: Copy,
    run: onDuplicate,
  }
  const remove: Command = {
    id: 'question.remove',
    label: 'Delete',
    icon: Trash2,
    destructive: true,
    run: onRemove,
  }
  return (
    <>
      <CommandItem command={duplicate} />
      <MenuSeparator />
      <CommandItem command={remove} />
    </>
  )
}
