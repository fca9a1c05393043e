import type { ReactNode } from 'react'
import { Button } from './Button.tsx'
import { Card } from './Card.tsx'
import { cn } from './cn.ts'

interface PanelProps {
  title: ReactNode
  /** Beside the title. */
  aside?: ReactNode
  action?: string
  onAction?: () => void
  className?: string
  children: ReactNode
}

/** One subject among others on a screen. */
export const Panel = ({ title, aside, action, onAction, className, children }: PanelProps) => (
  <Card className={cn('flex min-w-0 flex-col gap-3', className)}>
    <header className="flex min-h-7 items-center justify-between gap-2">
      <h2 className="min-w-0 truncate font-medium">{title}</h2>
      {aside}
      {action && (
        <Button variant="ghost" size="sm" onClick={onAction}>
          {action}
        </Button>
      )}
    </header>
    {children}
  </Card>
)
