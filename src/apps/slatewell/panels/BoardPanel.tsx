/*
 * Lays out a titled box for the canvas, with a header row holding the title, the caller's actions
 * and the close button, above a body that scrolls on its own. It keeps no state: closing is left
 * to the caller through onClose.
 */
import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'

interface BoardPanelProps {
  title: string
  onClose: () => void
  /**
   * Extra header controls, placed between the title and the close button.
   */
  actions?: ReactNode
  children: ReactNode
}

/** A panel that floats at the right of the canvas, beside the rail that opens it. */
export const BoardPanel = ({ title, onClose, actions, children }: BoardPanelProps) => (
  <aside
    aria-label={title}
    data-slatewell-scroll-panel
    className="absolute top-3 right-15 bottom-16 z-20 flex w-72 max-w-[calc(100%-4.5rem)] flex-col rounded-xl border bg-popover shadow-popover"
  >
    <header className="flex h-11 shrink-0 items-center gap-1 border-b pr-1.5 pl-3">
      <h2 className="min-w-0 flex-1 truncate font-medium">{title}</h2>
      {actions}
      <IconButton icon={X} label="Close" size="icon-sm" onClick={onClose} />
    </header>
    <div className="min-h-0 flex-1 overflow-y-auto p-3">{children}</div>
  </aside>
)
