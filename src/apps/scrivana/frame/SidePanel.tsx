import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'

interface SidePanelProps {
  title: string
  /** Beside the title: a count, or a button. */
  extra?: ReactNode
  onClose: () => void
  /** Sets its width. */
  className?: string
  children: ReactNode
}

/** A column beside the page that scrolls by itself. */
export function SidePanel({ title, extra, onClose, className, children }: SidePanelProps) {
  return (
    <aside
      aria-label={title}
      className={cn(
        'flex w-64 shrink-0 flex-col border-l bg-background max-md:absolute max-md:inset-y-0 max-md:right-11 max-md:z-20 max-md:shadow-popover print:hidden',
        className,
      )}
    >
      <header className="flex h-10 shrink-0 items-center gap-2 border-b pr-1.5 pl-3">
        <h2 className="min-w-0 flex-1 truncate font-medium">{title}</h2>
        {extra}
        <IconButton icon={X} size="icon-sm" label="Close" onClick={onClose} />
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto p-2">{children}</div>
    </aside>
  )
}
