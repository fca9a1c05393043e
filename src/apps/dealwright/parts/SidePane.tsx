import { type ReactNode, useEffect, useRef } from 'react'

interface SidePaneProps {
  label: string
  head: ReactNode
  /** Stays below what scrolls. */
  foot?: ReactNode
  children: ReactNode
}

/** A record beside the list that it was opened from; where there is no room, over it. */
export function SidePane({ label, head, foot, children }: SidePaneProps) {
  const pane = useRef<HTMLElement>(null)
  useEffect(() => pane.current?.focus({ preventScroll: true }), [])
  return (
    <aside
      ref={pane}
      tabIndex={-1}
      aria-label={label}
      className="flex w-[26rem] shrink-0 animate-appear flex-col border-l bg-card outline-none max-lg:fixed max-lg:inset-y-0 max-lg:right-0 max-lg:z-30 max-lg:max-w-full max-lg:shadow-dialog"
    >
      <header className="flex shrink-0 items-center gap-1.5 border-b px-4 py-2.5">{head}</header>
      <div className="flex min-h-0 flex-1 flex-col gap-5 overflow-y-auto px-4 py-4">{children}</div>
      {foot && (
        <footer className="flex shrink-0 flex-wrap gap-2 border-t px-4 py-2.5">{foot}</footer>
      )}
    </aside>
  )
}
