/*
 * Draws one project in the sidebar: a coloured bar, a button that opens it, and a menu of actions
 * for those who can edit. The row keeps no record of its own and reports everything through
 * callbacks. A pointer resting on it starts a timer that asks for the project to be loaded early,
 * and leaving or unmounting cancels that timer. Which callbacks are given decides what can be done
 * here.
 */
import { Archive, Ellipsis, Settings2, Star } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import type { WorkstepProject } from '../records/projects.ts'

interface ProjectListRowProps {
  project: WorkstepProject
  isSelected: boolean
  onSelect: () => void
  /** Without these, the project can only be read. */
  onDelete?: () => void
  /**
   * The menu appears only if both this and `onDelete` are given, as its first and last items call
   * them.
   */
  onToggleFavorite?: () => void
  /**
   * Without this alone, the menu stays and just lacks the settings item.
   */
  onOpenSettings?: () => void
  /** Somebody seems to be about to open it. */
  onHoverPrefetch?: (id: string) => void
}

/**
 * Milliseconds that the pointer must rest on a row before its project is loaded. Sweeping over ten
 * rows at 50 ms each loads none of them.
 */
const restTime = 200

/**
 * The menu item is given a component as its icon and not an element, so the fill has to be set in
 * a component of its own. It stands outside the row so that its identity stays the same between
 * renders.
 */
const FilledStar = (props: React.ComponentProps<typeof Star>) => (
  <Star {...props} fill="currentColor" />
)

export function ProjectListRow({
  project,
  isSelected,
  onSelect,
  onDelete,
  onToggleFavorite,
  onOpenSettings,
  onHoverPrefetch,
}: ProjectListRowProps) {
  const { id, name, icon, color, is_favorite } = project
  // Held in a ref so that the leave handler of a later render still finds the timer that an
  // earlier one started.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Clears the timer when the row goes away, for instance as its project is archived under the
  // pointer. Otherwise the prefetch would still fire for a row that is gone.
  useEffect(() => () => clearTimeout(timer.current), [])
  return (
    <div
      className="group/project relative flex items-center"
      onPointerEnter={() => {
        // The selected project is already open, so there is nothing to load ahead.
        if (isSelected || !onHoverPrefetch) return
        timer.current = setTimeout(() => onHoverPrefetch(id), restTime)
      }}
      onPointerLeave={() => clearTimeout(timer.current)}
    >
      <span
        aria-hidden
        style={{ background: color || 'var(--primary)' }}
        className={cn(
          'absolute left-0 h-4 w-0.75 rounded-full opacity-0 transition-opacity group-hover/project:opacity-40',
          isSelected && 'opacity-100!',
        )}
      />
      <button
        type="button"
        aria-current={isSelected ? 'page' : undefined}
        onClick={onSelect}
        className={cn(
          'flex h-7 min-w-0 flex-1 items-center gap-2 rounded-md px-2 text-left text-muted-foreground hover:bg-accent hover:text-foreground',
          isSelected && 'bg-accent font-medium text-foreground',
          onDelete && 'pr-8',
        )}
      >
        <IconDisplay icon={icon} />
        <span className="min-w-0 flex-1 truncate">{name}</span>
        {is_favorite && (
          <Star
            aria-label="Favourite"
            fill="currentColor"
            className="size-3 shrink-0 text-warning group-hover/project:opacity-0"
          />
        )}
      </button>
      {onDelete && onToggleFavorite && (
        <DropdownMenu
          align="start"
          side="right"
          trigger={
            <IconButton
              icon={Ellipsis}
              size="icon-sm"
              label={`Actions for ${name}`}
              className="absolute right-0 not-group-hover/project:out-of-sight"
            />
          }
        >
          <MenuItem icon={is_favorite ? FilledStar : Star} onClick={onToggleFavorite}>
            {is_favorite ? 'Remove from favorites' : 'Add to favorites'}
          </MenuItem>
          {onOpenSettings && (
            <MenuItem icon={Settings2} onClick={onOpenSettings}>
              Project settings
            </MenuItem>
          )}
          <MenuSeparator />
          <MenuItem icon={Archive} destructive onClick={onDelete}>
            Archive project
          </MenuItem>
        </DropdownMenu>
      )}
    </div>
  )
}
