/*
 * Lists the saved views in a sidebar group and puts the chosen one to work on the ticket list.
 * ViewTree holds the data and actions: it hands a view's filters and sort to the shared list state
 * through show, and changes or deletes views through useSavedTicketViews. SavedViewItem only draws
 * one view and reports what was clicked. No view is remembered as chosen; the active one is found
 * by comparing its filters and sort with those in use.
 */
import { Bookmark, Ellipsis, Pin, PinOff, Trash2 } from 'lucide-react'
import { navItemClass } from '#core/frame/NavItem.tsx'
import { SidebarGroup } from '#core/frame/Sidebar.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readBoolean } from '#lib/read.ts'
import { countFilters } from '#lib/support/ticketList.ts'
import { colorOf } from '../parts/looks.ts'
import { useHelpdesk, useTicketListState } from '../records/desk.ts'
import { listOf, type SavedView, useSavedTicketViews } from '../records/order.ts'

/** The saved views, below the app's places. */
export function ViewTree() {
  const { userId } = useHelpdesk()
  const { views, updateView, deleteView, createView } = useSavedTicketViews()
  const { filters, sort, show } = useTicketListState()
  const { view: place, open } = useFrame()
  const [isOpen, setOpen] = useStoredValue('assistra-views-open', (stored) =>
    readBoolean(stored, true),
  )
  // Without views the whole group goes, its heading included. The hooks above have run by then, as
  // they must on each render.
  if (views.length === 0) return null
  // Compared as text, since the objects are not the same ones even when they say the same. The
  // order of keys counts: listOf has to give filters before sort, as here, or no view would ever
  // be marked. Two views with equal filters and sort are both marked.
  const current = JSON.stringify({ filters, sort })
  return (
    <SidebarGroup label="Saved views" isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>
      {views.map((view) => {
        const list = listOf(view)
        return (
          <SavedViewItem
            key={view.id}
            view={view}
            isActive={place === 'tickets' && JSON.stringify(list) === current}
            isOwn={view.created_by === userId}
            onSelect={() => {
              // The list state is set first, so the tickets open with the view's filters already
              // in use. Someone who is there already stays where they are.
              show(list.filters, list.sort)
              if (place !== 'tickets') open('tickets')
            }}
            onTogglePin={() => updateView({ id: view.id, is_pinned: !view.is_pinned })}
            onDelete={async () => {
              // The message waits for the deletion; if that fails, neither it nor the undo
              // appears.
              await deleteView(view.id)
              const { name, color, is_shared, sort_by } = view
              // Undo saves a new view from these fields rather than bringing the old row back, so
              // the id is left out. The view is still in this closure, which is why it can be
              // rebuilt after it is gone.
              const again = { name, color, is_shared, sort_by, filters: list.filters }
              toast.success(`“${name}” deleted`, {
                action: { label: 'Undo', onClick: () => void createView(again) },
              })
            }}
          />
        )
      })}
    </SidebarGroup>
  )
}

/**
 * The item gets its rights and its state from outside and decides neither. The actions return
 * unknown, so async functions fit as well.
 */
interface SavedViewItemProps {
  view: SavedView
  isActive: boolean
  /** Only whoever saved it changes it. */
  isOwn: boolean
  onSelect: () => void
  onDelete: () => unknown
  onTogglePin: () => unknown
}

/**
 * The menu is a sibling of the button and not inside it, as buttons can't be nested. It lies over
 * the right end of the row, so on hover the count makes way and the name of an own view gets extra
 * padding. For views of others there is no menu.
 */
export function SavedViewItem({
  view,
  isActive,
  isOwn,
  onSelect,
  onDelete,
  onTogglePin,
}: SavedViewItemProps) {
  const Icon = view.is_pinned ? Pin : Bookmark
  // A view without filters, which may still carry a sort, shows no number.
  const count = countFilters(view.filters)
  return (
    <div className="group/view relative">
      <button
        type="button"
        aria-current={isActive ? 'page' : undefined}
        onClick={onSelect}
        className={cn(navItemClass, isOwn && 'group-hover/view:pr-8')}
      >
        <Icon aria-hidden style={{ color: colorOf(view.color) }} />
        <span className="min-w-0 flex-1 truncate">{view.name}</span>
        {count > 0 && (
          <span className="rounded-full bg-accent px-1.5 text-2xs tabular-nums group-hover/view:hidden">
            {count}
          </span>
        )}
      </button>
      {isOwn && (
        <span className="absolute top-0 right-0 not-group-hover/view:out-of-sight">
          <DropdownMenu
            align="end"
            trigger={
              <IconButton
                icon={Ellipsis}
                label={`Actions for ${view.name}`}
                variant="ghost"
                size="icon-sm"
              />
            }
          >
            <MenuItem icon={view.is_pinned ? PinOff : Pin} onClick={onTogglePin}>
              {view.is_pinned ? 'Unpin' : 'Pin to top'}
            </MenuItem>
            <MenuItem icon={Trash2} destructive onClick={onDelete}>
              Delete
            </MenuItem>
          </DropdownMenu>
        </span>
      )}
    </div>
  )
}
