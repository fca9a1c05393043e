/*
 * Draws the icon of a contract type, hidden from screen readers; className can override the
 * default look.
 */
import { createElement } from 'react'
import { cn } from '#core/ui/cn.ts'
import { typeIcon } from './typeIcons.ts'

export const TypeIcon = ({ type, className }: { type: string; className?: string }) =>
  createElement(typeIcon(type), {
    'aria-hidden': true,
    className: cn('size-4 shrink-0 text-muted-foreground', className),
  })
