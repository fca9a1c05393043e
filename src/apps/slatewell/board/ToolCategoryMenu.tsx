/*
 * Shows the tools of one category in a popover, as sections or as one flat list of matches. The
 * open state and the search text live here, while the tool in hand belongs to the caller, who
 * hears of a choice through onToolChange. Both views draw their buttons through the same grid, so
 * choosing works alike in each.
 */
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { toolLook } from './BoardToolbar.tsx'
import type { BoardTool, ToolCategory } from './tools.ts'

interface ToolCategoryMenuProps {
  category: ToolCategory
  activeTool: string
  onToolChange: (id: string) => void
}

/** Many tools behind one button. */
export function ToolCategoryMenu({ category, activeTool, onToolChange }: ToolCategoryMenuProps) {
  const { label, icon, color, tools, subcategories } = category
  const [isOpen, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  // Undefined while the tool in hand belongs to another category; the trigger then shows the
  // category's own icon instead of the tool's.
  const active = tools.find(({ id }) => id === activeTool)
  // Spaces alone count as no search, so the sections stay in view.
  const isSearched = search.trim() !== ''
  // Matching ignores case and goes over the category's whole list, not section by section, so a
  // tool has to stand in tools to be found.
  const found = isSearched
    ? tools.filter((tool) => tool.label.toLowerCase().includes(search.toLowerCase()))
    : tools
  const grid = (some: readonly BoardTool[]) => (
    <div className="grid grid-cols-2 gap-1">
      {some.map(({ id, label: name, icon: Icon }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === activeTool}
          className={cn(
            'flex min-w-0 items-center gap-2 rounded-md p-1.5 text-left hover:bg-accent',
            id === activeTool && 'bg-primary-tint text-primary ring-1 ring-primary/40',
          )}
          onClick={() => {
            // The choice is reported first, then the menu closes itself by setting its state
            // directly.
            onToolChange(id)
            setOpen(false)
          }}
        >
          <span className="grid size-7 shrink-0 place-items-center rounded-md border bg-card">
            <Icon aria-hidden className="size-4" />
          </span>
          <span className="truncate">{name}</span>
        </button>
      ))}
    </div>
  )
  return (
    <Popover
      side="top"
      open={isOpen}
      onOpenChange={(next) => {
        // The search is emptied on opening as well as on closing. Choosing a tool closes the menu
        // without coming through here, and its search would otherwise still be there the next
        // time.
        setOpen(next)
        setSearch('')
      }}
      className="max-h-[26rem] w-72 overflow-y-auto"
      trigger={
        <IconButton
          icon={active?.icon ?? icon}
          label={label}
          side="top"
          className={toolLook(Boolean(active))}
        />
      }
    >
      <div className="mb-2 flex items-center gap-2">
        <span className="h-4 w-1 rounded-full" style={{ background: color }} />
        <span className="font-medium">{label}</span>
        <span className="ml-auto text-muted-foreground text-xs">{tools.length} tools</span>
      </div>
      {(tools.length > 10 || subcategories) && (
        <SearchField
          label="Search tools..."
          value={search}
          onValueChange={setSearch}
          className="mb-2 w-full"
        />
      )}
      {subcategories && !isSearched ? (
        subcategories.map((part) => (
          <section key={part.label} className="mb-2">
            <h4 className="mb-1 font-medium text-2xs text-muted-foreground uppercase tracking-wide">
              {part.label}
            </h4>
            {grid(part.tools)}
          </section>
        ))
      ) : found.length > 0 ? (
        grid(found)
      ) : (
        <p className="py-4 text-center text-muted-foreground">No tools match "{search}"</p>
      )}
    </Popover>
  )
}
