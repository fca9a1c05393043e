import { ContextMenu as BaseContextMenu } from '@base-ui/react/context-menu'
import { Menu as BaseMenu } from '@base-ui/react/menu'
import { Check, ChevronRight } from 'lucide-react'
import type { ReactElement, ReactNode, RefObject } from 'react'
import { cn } from './cn.ts'
import type { Icon } from './icon.ts'
import { Kbd } from './Kbd.tsx'
import { optionClass, optionLabelClass, popupClass } from './popupClass.ts'

const menuClass = cn(popupClass, 'max-h-(--available-height) min-w-44 max-w-80 overflow-y-auto p-1')

interface DropdownMenuProps {
  /** The button that opens it. */
  trigger: ReactElement
  align?: 'start' | 'center' | 'end'
  side?: 'top' | 'right' | 'bottom' | 'left'
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** Asked when it closes; answers false where what was chosen takes the focus instead of the button. */
  returnsFocus?: () => boolean
  className?: string
  children: ReactNode
}

export function DropdownMenu({
  trigger,
  align = 'start',
  side,
  open,
  onOpenChange,
  returnsFocus,
  className,
  children,
}: DropdownMenuProps) {
  return (
    <BaseMenu.Root open={open} onOpenChange={(next) => onOpenChange?.(next)}>
      <BaseMenu.Trigger render={trigger} />
      <BaseMenu.Portal>
        <BaseMenu.Positioner align={align} side={side} sideOffset={4} className="z-50">
          <BaseMenu.Popup
            data-overlay
            finalFocus={returnsFocus}
            className={cn(menuClass, className)}
          >
            {children}
          </BaseMenu.Popup>
        </BaseMenu.Positioner>
      </BaseMenu.Portal>
    </BaseMenu.Root>
  )
}

interface MenuAtProps {
  open: boolean
  /** The element or place that it opens beside. */
  anchor: Element | { getBoundingClientRect: () => DOMRect }
  align?: 'start' | 'end'
  onClose: () => void
  /** Where the focus returns to; nowhere once this is empty, as what was chosen takes it. */
  returnFocus: RefObject<HTMLElement | null>
  className?: string
  children: ReactNode
}

/** One menu that serves many places, such as every row of a table. */
export function MenuAt({
  open,
  anchor,
  align = 'end',
  onClose,
  returnFocus,
  className,
  children,
}: MenuAtProps) {
  /** A chosen command may have opened a dialog, which has the focus by the time the menu is gone. */
  const focusAfterwards = () => {
    const dialog = document.activeElement?.closest('[role=dialog], [role=alertdialog]')
    return dialog && !dialog.contains(returnFocus.current) ? false : (returnFocus.current ?? false)
  }
  return (
    <BaseMenu.Root open={open} onOpenChange={(next) => !next && onClose()}>
      <BaseMenu.Portal>
        <BaseMenu.Positioner
          anchor={anchor}
          // Beside a point, the whole height of the window is its room.
          side={anchor.getBoundingClientRect().width ? undefined : 'right'}
          align={align}
          sideOffset={2}
          className="z-50"
        >
          <BaseMenu.Popup
            data-overlay
            finalFocus={focusAfterwards}
            className={cn(menuClass, className)}
          >
            {children}
          </BaseMenu.Popup>
        </BaseMenu.Positioner>
      </BaseMenu.Portal>
    </BaseMenu.Root>
  )
}

interface ContextMenuProps {
  /** The element that is pressed. */
  target: ReactElement
  children: ReactNode
}

export function ContextMenu({ target, children }: ContextMenuProps) {
  return (
    <BaseContextMenu.Root>
      <BaseContextMenu.Trigger render={target} />
      <BaseContextMenu.Portal>
        <BaseContextMenu.Positioner className="z-50">
          <BaseContextMenu.Popup data-overlay className={menuClass}>
            {children}
          </BaseContextMenu.Popup>
        </BaseContextMenu.Positioner>
      </BaseContextMenu.Portal>
    </BaseContextMenu.Root>
  )
}

interface MenuItemProps {
  icon?: Icon
  /** Written with the macOS glyphs, as in ⌘⇧G. */
  shortcut?: string
  destructive?: boolean
  disabled?: boolean
  onClick?: () => void
  children: ReactNode
}

export function MenuItem({
  icon: Icon,
  shortcut,
  destructive,
  disabled,
  onClick,
  children,
}: MenuItemProps) {
  return (
    <BaseMenu.Item
      disabled={disabled}
      onClick={onClick}
      className={cn(
        optionClass,
        destructive && 'text-destructive data-highlighted:bg-destructive-tint',
      )}
    >
      {Icon && <Icon aria-hidden className={destructive ? undefined : 'text-muted-foreground'} />}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {shortcut && <Kbd keys={shortcut} className="ml-4" />}
    </BaseMenu.Item>
  )
}

interface MenuCheckItemProps {
  checked: boolean
  onCheckedChange: (checked: boolean) => void
  disabled?: boolean
  children: ReactNode
}

/** Turns something on or off; the menu stays open for the next. */
export function MenuCheckItem({ children, ...props }: MenuCheckItemProps) {
  return (
    <BaseMenu.CheckboxItem {...props} className={cn(optionClass, 'pl-8')}>
      <BaseMenu.CheckboxItemIndicator className="absolute left-2">
        <Check aria-hidden className="text-primary" />
      </BaseMenu.CheckboxItemIndicator>
      {children}
    </BaseMenu.CheckboxItem>
  )
}

interface MenuChoiceProps<Value extends string> {
  label?: ReactNode
  value: Value
  onValueChange: (value: Value) => void
  options: { value: Value; label: ReactNode }[]
}

/** One of several, inside a menu. */
export function MenuChoice<Value extends string>({
  label,
  value,
  onValueChange,
  options,
}: MenuChoiceProps<Value>) {
  return (
    <BaseMenu.RadioGroup value={value} onValueChange={onValueChange}>
      {label && <BaseMenu.GroupLabel className={optionLabelClass}>{label}</BaseMenu.GroupLabel>}
      {options.map((option) => (
        <BaseMenu.RadioItem
          key={option.value}
          value={option.value}
          closeOnClick
          className={cn(optionClass, 'pl-8')}
        >
          <BaseMenu.RadioItemIndicator className="absolute left-2">
            <Check aria-hidden className="text-primary" />
          </BaseMenu.RadioItemIndicator>
          {option.label}
        </BaseMenu.RadioItem>
      ))}
    </BaseMenu.RadioGroup>
  )
}

export function MenuGroup({ label, children }: { label: ReactNode; children: ReactNode }) {
  return (
    <BaseMenu.Group>
      <BaseMenu.GroupLabel className={optionLabelClass}>{label}</BaseMenu.GroupLabel>
      {children}
    </BaseMenu.Group>
  )
}

export function MenuSeparator() {
  return <BaseMenu.Separator className="-mx-1 my-1 h-px bg-border" />
}

interface SubmenuProps {
  icon?: Icon
  label: ReactNode
  children: ReactNode
}

export function Submenu({ icon: Icon, label, children }: SubmenuProps) {
  return (
    <BaseMenu.SubmenuRoot>
      <BaseMenu.SubmenuTrigger className={cn(optionClass, 'data-popup-open:bg-accent')}>
        {Icon && <Icon aria-hidden className="text-muted-foreground" />}
        <span className="min-w-0 flex-1 truncate">{label}</span>
        <ChevronRight aria-hidden className="text-muted-foreground" />
      </BaseMenu.SubmenuTrigger>
      <BaseMenu.Portal>
        <BaseMenu.Positioner alignOffset={-5} className="z-50">
          <BaseMenu.Popup data-overlay className={menuClass}>
            {children}
          </BaseMenu.Popup>
        </BaseMenu.Positioner>
      </BaseMenu.Portal>
    </BaseMenu.SubmenuRoot>
  )
}
