/*
 * Opens a popover with a search field and a list of buttons, and gives the pressed item to
 * onChoose. The caller supplies the items, the matching, the drawing and, if wanted, the groups;
 * open state and search text are held here. With each render the search goes through find, its
 * result is grouped, and each group becomes a section. The keyboard handler sits around both field
 * and list, so the arrows work wherever the focus is inside.
 */
import type { LucideIcon } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'

interface PickerListProps<Item> {
  icon: LucideIcon
  label: string
  /** What it is for, one hover away. */
  hint?: string
  placeholder: string
  items: readonly Item[]
  /**
   * Gets the search with the spaces at its ends removed but its letters as typed, so ignoring case
   * is up to this function. It also runs with an empty search, where it decides what shows at
   * first.
   */
  find: (items: readonly Item[], search: string) => readonly Item[]
  /** When nothing matches, and when there is nothing at all. */
  empty: (hasItems: boolean) => string
  /**
   * Its result is both the heading and the key of the section. Items without a group, or with an
   * empty one, stand together without a heading.
   */
  groupOf?: (item: Item) => string
  renderItem: (item: Item) => ReactNode
  onChoose: (item: Item) => void
}

/** A button that opens a searched list above it; the search begins anew each time. */
export function PickerList<Item extends { id: string }>({
  icon: Icon,
  label,
  hint,
  placeholder,
  items,
  find,
  empty,
  groupOf,
  renderItem,
  onChoose,
}: PickerListProps<Item>) {
  const [isOpen, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  const found = find(items, search.trim())
  // Groups stand in the order in which their first item was found, and items keep their order
  // inside. Found items of groups A, B, A give A with two and then B with one.
  const groups = Map.groupBy(found, (item) => groupOf?.(item) ?? '')
  // Closes and clears the search before it tells the caller, so whatever onChoose opens next
  // doesn't meet a popover that is still open.
  const choose = (item: Item) => {
    setOpen(false)
    setSearch('')
    onChoose(item)
  }
  /** The arrows walk from the search through the list. */
  const followArrows = (event: KeyboardEvent<HTMLDivElement>) => {
    // Other keys give undefined and go on as usual, so typing, Enter and Tab still work.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    // Otherwise the arrow would also scroll the list or move the cursor in the search field.
    event.preventDefault()
    // Read from the page at each press, so the stops match the list as filtered now. The input
    // comes first in the markup and is therefore stop 0; buttons without data-item are passed
    // over.
    const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, [data-item]')]
    const at = stops.indexOf(document.activeElement as HTMLElement)
    // The ends hold instead of wrapping round. With three items the stops are 0 to 3: down from 3
    // stays at 3, up from 0 stays in the search. If the focus is on none of them, at is -1 and
    // either arrow leads to the search.
    stops[Math.min(Math.max(at + step, 0), stops.length - 1)]?.focus()
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => {
        setOpen(open)
        setSearch('')
      }}
      side="top"
      align="end"
      className="flex max-h-[min(24rem,var(--available-height))] w-80 flex-col p-0"
      trigger={
        <Button variant="ghost" size="sm" title={hint}>
          <Icon aria-hidden />
          {label}
        </Button>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only the arrows are taken here. */}
      <div onKeyDown={followArrows} className="flex min-h-0 flex-col">
        <div className="border-b p-2">
          <SearchField
            autoFocus
            label={placeholder}
            value={search}
            onValueChange={setSearch}
            className="w-full"
          />
        </div>
        <div className="min-h-0 flex-1 overflow-y-auto p-1">
          {found.length === 0 && (
            <p className="px-3 py-6 text-center text-muted-foreground">{empty(items.length > 0)}</p>
          )}
          {[...groups].map(([group, members]) => (
            <section key={group}>
              {group && (
                <h3 className="px-2 pt-2 pb-1 font-medium text-muted-foreground text-xs">
                  {group}
                </h3>
              )}
              {members.map((item) => (
                <button
                  key={item.id}
                  type="button"
                  data-item
                  onClick={() => choose(item)}
                  className="group/item block w-full rounded-md px-2 py-1.5 text-left outline-none hover:bg-accent focus-visible:bg-accent"
                >
                  {renderItem(item)}
                </button>
              ))}
            </section>
          ))}
        </div>
      </div>
    </Popover>
  )
}
