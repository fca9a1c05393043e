/*
 * Heads a section of tasks with a button to fold it, its name, its count and a bar of what is
 * done. Whether the name is being edited is the only state kept here; folding, renaming, the
 * status and deletion are handed to the parent through callbacks. Renaming starts by a double
 * click on the name or from the menu, and both need isEditable.
 */
import { ChevronDown, ChevronRight, Ellipsis, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { statusOptions } from '../records/configs.ts'

/**
 * completedCount is meant to be a part of taskCount. The bar is drawn from their ratio, and its
 * frame cuts off what goes beyond the full width.
 */
interface SectionHeaderProps {
  label: string
  taskCount: number
  completedCount: number
  isCollapsed: boolean
  isEditable: boolean
  onToggle: () => void
  onRename: (name: string) => void
  /** What tasks become that come here; null where they stay as they are. */
  status: string | null
  onStatus: (status: string | null) => void
  onDelete: () => void
}

/** A section's name over its tasks, and how many of them are done. */
export function SectionHeader({
  label,
  taskCount,
  completedCount,
  isCollapsed,
  isEditable,
  onToggle,
  onRename,
  status,
  onStatus,
  onDelete,
}: SectionHeaderProps) {
  const [isRenaming, setRenaming] = useState(false)
  const Chevron = isCollapsed ? ChevronRight : ChevronDown
  // The field is uncontrolled, so the text comes from the event and not from state. Blank or
  // unchanged text closes it without a call to onRename.
  const save = (text: string) => {
    if (text.trim() && text !== label) onRename(text.trim())
    setRenaming(false)
  }
  // The bar needs at least one task, as 0 / 0 would give a width of NaN%; 3 of 8 give 37.5%.
  // "Rename" waits for a timeout, so that the field appears after the click on the menu is over:
  // focus moving away from it would count as leaving, and save would close it at once. The menu's
  // choices are strings, so 'any' stands for a null status on the way in and is turned back on the
  // way out. No status may therefore be called 'any'.
  return (
    <div className="group/section flex h-full items-end gap-2 pb-1.5">
      <button
        type="button"
        aria-expanded={!isCollapsed}
        aria-label={`${isCollapsed ? 'Expand' : 'Collapse'} ${label} section, ${taskCount} tasks`}
        onClick={onToggle}
        className="grid size-6 shrink-0 place-items-center rounded-md text-muted-foreground hover:bg-accent"
      >
        <Chevron aria-hidden className="size-4" />
      </button>
      {isRenaming ? (
        <Input
          autoFocus
          aria-label="Section name"
          defaultValue={label}
          maxLength={300}
          className="h-7 w-56"
          onBlur={(event) => save(event.target.value)}
          onKeyDown={(event) => {
            // Keys typed into the name must not reach handlers further up, such as shortcuts for
            // the list.
            event.stopPropagation()
            // While an input method composes a word, Enter picks that word and must not save a
            // half-written name.
            if (event.nativeEvent.isComposing) return
            if (event.key === 'Enter') save(event.currentTarget.value)
            // Closes the field without going through save, so the label stays as it was.
            if (event.key === 'Escape') setRenaming(false)
          }}
        />
      ) : (
        <h3
          onDoubleClick={isEditable ? () => setRenaming(true) : undefined}
          className="max-w-80 truncate font-semibold leading-6"
        >
          {label}
        </h3>
      )}
      <Badge className="mb-0.5">{writeFigure(taskCount)}</Badge>
      {taskCount > 0 && (
        <span className="mb-1 flex items-center gap-1.5 text-muted-foreground text-xs tabular-nums">
          <span aria-hidden className="relative h-1 w-16 overflow-hidden rounded-full bg-accent">
            <span
              style={{ width: `${(completedCount / taskCount) * 100}%` }}
              className="absolute inset-y-0 left-0 rounded-full bg-success transition-[width]"
            />
          </span>
          {writeFigure(completedCount)}/{writeFigure(taskCount)}
        </span>
      )}
      {isEditable && (
        <DropdownMenu
          align="start"
          trigger={
            <IconButton
              icon={Ellipsis}
              size="icon-sm"
              label={`Actions for ${label}`}
              className="-mb-0.5 not-group-hover/section:out-of-sight"
            />
          }
        >
          <MenuItem icon={Pencil} onClick={() => setTimeout(() => setRenaming(true))}>
            Rename
          </MenuItem>
          <MenuSeparator />
          <MenuChoice
            label="Tasks here are"
            value={status ?? 'any'}
            onValueChange={(next) => onStatus(next === 'any' ? null : next)}
            options={[
              { value: 'any', label: 'As they were' },
              ...statusOptions.map(({ value, label: name }) => ({ value, label: name })),
            ]}
          />
          <MenuSeparator />
          <MenuItem icon={Trash2} destructive onClick={onDelete}>
            Delete
          </MenuItem>
        </DropdownMenu>
      )}
    </div>
  )
}
