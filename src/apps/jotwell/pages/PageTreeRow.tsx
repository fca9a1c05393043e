import { type DragOverEvent, useDndMonitor, useDraggable, useDroppable } from '@dnd-kit/core'
import { ChevronRight, Ellipsis, Plus } from 'lucide-react'
import { memo, useState } from 'react'
import { Link } from 'react-router'
import { queryClient } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { dropPlace } from './dropPlace.ts'
import { MovePageDialog } from './MovePageDialog.tsx'
import { PageIcon } from './PageIcon.tsx'
import { PageMenuItems } from './PageMenuItems.tsx'
import { pageText } from './pageText.ts'
import type { Page } from './pageTree.ts'
import { useJotwell } from './useJotwell.ts'

interface PageTreeRowProps {
  page: Page
  depth: number
  /** Nothing where no pages lie below it. */
  isUnfolded?: boolean
  onUnfold?: (pageId: string) => void
  isDragging?: boolean
  /** Of a favourite, whose place in the tree is elsewhere. */
  isShortcut?: boolean
}

/** So deep that names still have room in the sidebar. */
const mostIndents = 8

export const PageTreeRow = memo(function PageTreeRow({
  page,
  depth,
  isUnfolded,
  onUnfold,
  isDragging,
  isShortcut = false,
}: PageTreeRowProps) {
  const { detail } = useFrame()
  const { canEdit, addPage } = useJotwell()
  const { id } = page
  const name = isShortcut ? `favorite ${id}` : id
  const isFixed = isShortcut || !canEdit
  const draggable = useDraggable({ id: name, disabled: isFixed })
  const droppable = useDroppable({ id: name, disabled: isFixed })
  const [isInside, setIsInside] = useState(false)
  const [isMoving, setMoving] = useState(false)
  const look = ({ active, over }: DragOverEvent) => {
    if (over?.id === name) setIsInside(dropPlace({ active, over }).isInside)
  }
  // A row can also come below a pointer that rests, when the list scrolls.
  useDndMonitor({ onDragMove: look, onDragOver: look })
  const indent = Math.min(depth, mostIndents) * 12
  const isTarget = isDragging && droppable.isOver && !draggable.isDragging

  return (
    <>
      <div
        ref={(element) => {
          draggable.setNodeRef(element)
          droppable.setNodeRef(element)
        }}
        {...draggable.listeners}
        className={cn(
          'group/row relative flex h-7 items-center rounded-md text-muted-foreground transition-colors hover:bg-accent hover:text-foreground has-[[aria-current=page]]:bg-accent has-[[aria-current=page]]:text-foreground',
          draggable.isDragging && 'opacity-50',
          isTarget && (isInside ? 'bg-primary-tint' : 'shadow-[0_-2px_0_var(--primary)]'),
        )}
        style={{ paddingLeft: indent }}
      >
        {isUnfolded !== undefined && (
          // In the icon's place while the row is pointed at, so that all names begin on one line.
          <button
            type="button"
            aria-expanded={isUnfolded}
            aria-label={`Pages below ${page.title}`}
            onClick={() => onUnfold?.(id)}
            style={{ left: indent + 6 }}
            className="absolute z-10 grid size-5 place-items-center rounded-sm bg-accent not-group-hover/row:out-of-sight hover:bg-border"
          >
            <ChevronRight
              aria-hidden
              className={cn(
                'size-3.5 transition-transform duration-160',
                isUnfolded && 'rotate-90',
              )}
            />
          </button>
        )}
        <Link
          to={`/jotwell/${id}`}
          draggable={false}
          // The text is there sooner than the button is let go.
          onPointerDown={() => void queryClient.prefetchQuery(pageText(id))}
          aria-current={detail === id ? 'page' : undefined}
          className="flex h-full min-w-0 flex-1 items-center gap-2.5 rounded-md pr-1 pl-2 aria-[current=page]:font-medium"
        >
          <PageIcon icon={page.icon} />
          <span dir="auto" className="truncate">
            {page.title || 'Untitled'}
          </span>
        </Link>
        {canEdit && (
          <span className="flex w-0 overflow-clip focus-within:w-auto group-hover/row:w-auto has-[[data-popup-open]]:w-auto">
            <DropdownMenu
              trigger={
                <IconButton
                  icon={Ellipsis}
                  size="icon-sm"
                  label={`Actions for ${page.title}`}
                  className="size-6"
                />
              }
            >
              <PageMenuItems page={page} onMove={() => setMoving(true)} />
            </DropdownMenu>
            {!isShortcut && (
              <IconButton
                icon={Plus}
                size="icon-sm"
                label={`New page below ${page.title}`}
                onClick={() => addPage(id)}
                className="size-6"
              />
            )}
          </span>
        )}
      </div>
      {/* Outside the row: a press in the dialog is no drag of the page. */}
      {isMoving && <MovePageDialog page={page} onClose={() => setMoving(false)} />}
    </>
  )
})
