import { X } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { KeepFocus } from '#core/ui/KeepFocus.tsx'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'

interface SidePaneProps {
  label: string
  head: ReactNode
  /** Stays below what scrolls. */
  foot?: ReactNode
  onClose: () => void
  /** Stands within a view, and not at the window's edge. */
  isInset?: boolean
  children: ReactNode
}

/** Those that are open; Escape closes the last one. */
const open: object[] = []

/** A record beside the list that it was opened from; where there is no room, over it. */
export function SidePane({ label, head, foot, onClose, isInset, children }: SidePaneProps) {
  const pane = useRef<HTMLElement>(null)
  const close = useRef(onClose)
  close.current = onClose
  useEffect(() => {
    const opener = document.activeElement
    pane.current?.focus({ preventScroll: true })
    const own = {}
    open.push(own)
    const follow = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || open.at(-1) !== own) return
      if (isEditable(event.target) || isOverlayOpen()) return
      // The next one below listens, too.
      event.preventDefault()
      close.current()
    }
    addEventListener('keydown', follow)
    return () => {
      open.splice(open.indexOf(own), 1)
      removeEventListener('keydown', follow)
      // Back to the card or row, unless something else was chosen meanwhile.
      const isLost = document.activeElement === document.body
      if (isLost && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    }
  }, [])
  return (
    <aside
      ref={pane}
      tabIndex={-1}
      aria-label={label}
      className={cn(
        'flex w-[26rem] shrink-0 animate-appear flex-col border-l bg-card outline-none max-lg:fixed max-lg:inset-y-0 max-lg:right-0 max-lg:z-30 max-lg:max-w-full max-lg:shadow-dialog',
        isInset && 'lg:rounded-lg lg:border',
      )}
    >
      <KeepFocus />
      <header className="flex shrink-0 items-center gap-1.5 border-b px-4 py-2.5">
        {head}
        <IconButton icon={X} label="Close" onClick={onClose} />
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-5 overflow-y-auto px-4 py-4">{children}</div>
      {foot && (
        <footer
          // Its buttons are for what comes next, while a message tells of what was done.
          data-keeps-corner
          className="flex shrink-0 flex-wrap gap-2 border-t px-4 py-2.5"
        >
          {foot}
        </footer>
      )}
    </aside>
  )
}
