import { PanelLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { ProductMark } from '#core/ui/ProductMark.tsx'

export interface TitleBarProps {
  title?: ReactNode
  /** None while there is nothing to navigate. */
  sidebar?: { isOpen: boolean; toggle: () => void }
  search?: ReactNode
  /** The buttons at the right end. */
  children: ReactNode
}

/** The window is moved by its title bar, except where something can be pressed. */
const dragClass = '[-webkit-app-region:drag] [&_:is(a,button,input)]:[-webkit-app-region:no-drag]'

export function TitleBar({ title, sidebar, search, children }: TitleBarProps) {
  return (
    <header
      className={cn('flex h-11 shrink-0 select-none items-center border-b bg-card', dragClass)}
    >
      <div
        className={cn(
          'flex shrink-0 items-center gap-2 pl-4',
          sidebar?.isOpen !== false ? 'w-58' : 'pr-3',
        )}
      >
        <ProductMark className="size-5" />
        {sidebar?.isOpen !== false && <span className="flex-1 font-semibold">Sharewick</span>}
        {sidebar && (
          <IconButton
            icon={PanelLeft}
            size="icon-sm"
            side="bottom"
            label={sidebar.isOpen ? 'Hide sidebar' : 'Show sidebar'}
            onClick={sidebar.toggle}
            className="mr-2 text-muted-foreground"
          />
        )}
      </div>
      <div className="grid min-w-0 flex-1 grid-cols-[minmax(0,1fr)_minmax(0,20rem)_minmax(0,1fr)] items-center gap-4 pr-2 pl-6">
        <div className="flex min-w-0 items-center gap-1">{title}</div>
        <div>{search}</div>
        <div className="flex items-center justify-end gap-1">{children}</div>
      </div>
    </header>
  )
}
