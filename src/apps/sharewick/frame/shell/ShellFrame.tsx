import type { ReactNode } from 'react'
import { AccountMenu } from './AccountMenu.tsx'
import { ThemeToggle } from './ThemeToggle.tsx'
import { TitleBar, type TitleBarProps } from './TitleBar.tsx'

/** The window's frame, the same before there is a company and with one. */
export function ShellFrame({
  children,
  buttons,
  ...bar
}: Omit<TitleBarProps, 'children'> & { buttons?: ReactNode; children: ReactNode }) {
  return (
    // Clipped, or a hidden label further down would let the whole window scroll.
    <div className="relative flex h-dvh flex-col overflow-clip">
      <TitleBar {...bar}>
        {buttons}
        <ThemeToggle variant="icon" className="text-muted-foreground" />
        <AccountMenu />
      </TitleBar>
      <div className="flex min-h-0 flex-1">{children}</div>
    </div>
  )
}
