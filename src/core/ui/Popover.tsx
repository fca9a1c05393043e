import { Popover as BasePopover } from '@base-ui/react/popover'
import type { ComponentProps, ReactElement, ReactNode, RefObject } from 'react'
import { cn } from './cn.ts'
import { popupClass } from './popupClass.ts'

/** What takes the focus in place of the first control. */
type InitialFocus = ComponentProps<typeof BasePopover.Popup>['initialFocus']

interface PopoverProps {
  /** The button that opens it. */
  trigger: ReactElement
  title?: ReactNode
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** Stays open when something else is pressed, for choices made one after the other. */
  isSticky?: boolean
  /** Leaves the focus on its button, for details that are looked at more often than changed. */
  keepsFocus?: boolean
  initialFocus?: InitialFocus
  side?: 'top' | 'right' | 'bottom' | 'left'
  align?: 'start' | 'center' | 'end'
  className?: string
  children: ReactNode
}

/** A small piece of a screen that opens beside its button: a filter, a few details. */
export function Popover({
  trigger,
  title,
  open,
  onOpenChange,
  isSticky,
  keepsFocus,
  initialFocus = !keepsFocus,
  side,
  align = 'start',
  className,
  children,
}: PopoverProps) {
  return (
    <BasePopover.Root
      open={open}
      onOpenChange={(next, details) => {
        if (isSticky && details.reason === 'outside-press') details.cancel()
        else onOpenChange?.(next)
      }}
    >
      <BasePopover.Trigger render={trigger} />
      <BasePopover.Portal>
        <BasePopover.Positioner side={side} align={align} sideOffset={4} className="z-50">
          <BasePopover.Popup
            data-overlay
            initialFocus={initialFocus}
            className={cn(popupClass, 'max-w-(--available-width) p-3', className)}
          >
            {title && (
              <BasePopover.Title className="mb-2 font-medium text-sm">{title}</BasePopover.Title>
            )}
            {children}
          </BasePopover.Popup>
        </BasePopover.Positioner>
      </BasePopover.Portal>
    </BasePopover.Root>
  )
}

interface PopoverAtProps {
  /** What it opens beside. */
  anchor: Element | null
  label: string
  onClose: () => void
  /** Where the focus returns to. */
  returnFocus: RefObject<HTMLElement | null>
  initialFocus?: InitialFocus
  className?: string
  children: ReactNode
}

/** One popover that serves many places, such as every cell of a table. It is rendered while it is open. */
export function PopoverAt({
  anchor,
  label,
  onClose,
  returnFocus,
  initialFocus,
  className,
  children,
}: PopoverAtProps) {
  return (
    <BasePopover.Root open onOpenChange={(next) => !next && onClose()}>
      <BasePopover.Portal>
        <BasePopover.Positioner anchor={anchor} align="start" sideOffset={2} className="z-50">
          <BasePopover.Popup
            data-overlay
            aria-label={label}
            initialFocus={initialFocus}
            finalFocus={returnFocus}
            className={cn(popupClass, 'max-w-(--available-width) p-2', className)}
          >
            {children}
          </BasePopover.Popup>
        </BasePopover.Positioner>
      </BasePopover.Portal>
    </BasePopover.Root>
  )
}
