import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'

export const figureClass =
  'finger-room rounded-sm underline-offset-4 hover:text-primary hover:underline'

interface DrillButtonProps {
  /** Without it the figure is only read. */
  onClick: (() => void) | undefined
  title?: string
  className?: string
  children: ReactNode
}

/** A figure that shows what is behind it. */
export function DrillButton({
  onClick,
  title = 'Drill into journal lines',
  className,
  children,
}: DrillButtonProps) {
  if (!onClick) return children
  return (
    <button type="button" title={title} className={cn(figureClass, className)} onClick={onClick}>
      {children}
    </button>
  )
}
