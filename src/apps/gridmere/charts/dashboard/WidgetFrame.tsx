import { Ellipsis, GripVertical, Pencil, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import type { WidgetHandle } from './WidgetBoard.tsx'

interface WidgetFrameProps {
  title: string
  /** Its content names itself, so that a title stands above it only while it is arranged. */
  isBare?: boolean
  handle: WidgetHandle | undefined
  isEditing: boolean
  onEdit?: () => void
  onRemove: () => void
  /** Further entries of its menu, which then is there for readers too. */
  menu?: ReactNode
  children: ReactNode
}

/** A widget's card with its title and menu. */
export function WidgetFrame({
  title,
  isBare,
  handle,
  isEditing,
  onEdit,
  onRemove,
  menu,
  children,
}: WidgetFrameProps) {
  const name = title || 'text'
  const hasMenu = isEditing || menu !== undefined
  return (
    <div className="relative flex size-full flex-col overflow-hidden rounded-lg border bg-card p-3">
      {!isBare && (
        <div className="mb-2 flex h-6 shrink-0 items-center pr-8">
          <h2 title={title} className={cn('truncate font-medium', handle && 'pl-6')}>
            {title}
          </h2>
        </div>
      )}
      {handle && (
        <button
          type="button"
          {...handle}
          aria-label={`Move ${name}`}
          title="Drag, or press the arrows; with Shift they resize"
          className={cn(
            'absolute top-3 left-2 z-5 grid size-6 cursor-grab touch-none place-items-center rounded-sm text-muted-foreground hover:bg-accent active:cursor-grabbing',
            isBare && 'top-1 right-8 left-auto',
          )}
        >
          <GripVertical aria-hidden className="size-4" />
        </button>
      )}
      {hasMenu && (
        <div
          className={cn(
            'absolute top-2.5 right-2 z-5',
            isBare && 'top-0.5 right-0.5',
            !isEditing && 'not-group-hover/widget:out-of-sight',
          )}
        >
          <DropdownMenu
            align="end"
            trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`Actions for ${name}`} />}
          >
            {isEditing && onEdit && (
              <MenuItem icon={Pencil} onClick={onEdit}>
                Edit
              </MenuItem>
            )}
            {isEditing && onEdit && menu && <MenuSeparator />}
            {menu}
            {isEditing && (
              <>
                {(onEdit || menu) && <MenuSeparator />}
                <MenuItem icon={Trash2} destructive onClick={onRemove}>
                  Remove
                </MenuItem>
              </>
            )}
          </DropdownMenu>
        </div>
      )}
      <div className="min-h-0 flex-1">{children}</div>
    </div>
  )
}
