import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { DesktopWindowControls } from './DesktopWindowControls.tsx'
import { windowButtons } from './desktopBridge.ts'

/** The top edge of a screen. A frameless window is moved by it, except where something can be pressed. */
export function WindowTitleBar({
  className,
  children,
}: {
  className?: string
  children: ReactNode
}) {
  return (
    <header
      className={cn(
        'flex h-11 shrink-0 select-none items-center border-b bg-card [-webkit-app-region:drag] [&_:is(a,button,input)]:[-webkit-app-region:no-drag]',
        windowButtons() === 'system' ? 'pl-20' : 'pl-4',
        className,
      )}
    >
      {children}
      <DesktopWindowControls />
    </header>
  )
}
