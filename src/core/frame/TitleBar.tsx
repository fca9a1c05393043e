import { PanelLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { windowButtons } from '#core/desktop/desktopBridge.ts'
import { WindowTitleBar } from '#core/desktop/WindowTitleBar.tsx'
import { OtherAppsButton } from '#core/launcher/OtherAppsButton.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'

export interface TitleBarProps {
  /** The app's name, and its sign before it. */
  name: string
  mark: ReactNode
  title?: ReactNode
  /** None while there is nothing to navigate. */
  sidebar?: { isOpen: boolean; label?: string; toggle: () => void }
  search?: ReactNode
  /** The buttons at the right end. */
  children: ReactNode
}

export function TitleBar({ name, mark, title, sidebar, search, children }: TitleBarProps) {
  // The left end is as wide as the sidebar below it.
  const isAboveSidebar = sidebar?.isOpen !== false
  return (
    <WindowTitleBar className="pl-0">
      <div
        className={cn(
          'flex shrink-0 items-center gap-2',
          windowButtons() === 'system' ? 'pl-20' : 'pl-4',
          isAboveSidebar && 'w-58',
        )}
      >
        <OtherAppsButton className="-mr-1 -ml-1.5 text-muted-foreground" />
        {mark}
        {isAboveSidebar && <span className="flex-1 font-semibold">{name}</span>}
        {sidebar && (
          <IconButton
            icon={PanelLeft}
            size="icon-sm"
            side="bottom"
            label={sidebar.label ?? (sidebar.isOpen ? 'Hide sidebar' : 'Show sidebar')}
            onClick={sidebar.toggle}
            className="mr-2 text-muted-foreground"
          />
        )}
      </div>
      <div
        className={cn(
          'grid min-w-0 flex-1 grid-cols-[minmax(6rem,1fr)_minmax(0,20rem)_minmax(max-content,1fr)] items-center gap-4 pr-2 max-xl:grid-cols-[minmax(6.5rem,1fr)_minmax(0,14rem)_max-content] max-md:grid-cols-[minmax(0,1fr)_auto_auto] max-md:gap-1',
          isAboveSidebar ? 'pl-6' : 'pl-1',
        )}
      >
        <div className="flex min-w-0 items-center gap-1">{title}</div>
        <div>{search}</div>
        <div className="flex items-center justify-end gap-1">{children}</div>
      </div>
    </WindowTitleBar>
  )
}
