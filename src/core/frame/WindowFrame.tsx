import type { ReactNode } from 'react'
import { LeftBehind } from '#core/live/LeftBehind.tsx'
import type { Inviting } from '#core/workspaces/people/PeopleDialog.tsx'
import { AccountMenu } from './AccountMenu.tsx'
import { AppRail } from './AppRail.tsx'
import { ThemeToggle } from './ThemeToggle.tsx'
import { TitleBar, type TitleBarProps } from './TitleBar.tsx'

interface WindowFrameProps extends Omit<TitleBarProps, 'children'>, Inviting {
  /** An app's own buttons at the right end of the title bar. */
  buttons?: ReactNode
  /** An app's own entries in the menu of the account. */
  accountItems?: ReactNode
  /** The element to which a keyboard can skip. */
  mainId?: string
  /** Stands only until the app knows what to show in a frame of its own. */
  isPassing?: boolean
  children: ReactNode
}

/** The window's frame, for what has no views to choose from yet; with views it is an `AppFrame`. */
export function WindowFrame({
  buttons,
  accountItems,
  invitingApp,
  invite,
  mainId,
  isPassing,
  children,
  ...bar
}: WindowFrameProps) {
  return (
    // Clipped, or a hidden label further down would let the whole window scroll.
    <div className="relative flex h-dvh flex-col overflow-clip">
      {mainId && (
        <button
          type="button"
          onClick={() => document.getElementById(mainId)?.focus()}
          className="absolute top-2 left-2 z-50 rounded-md bg-primary px-3 py-1.5 font-medium text-primary-foreground not-focus:sr-only"
        >
          Skip to main content
        </button>
      )}
      <TitleBar {...bar}>
        <LeftBehind />
        {buttons}
        <ThemeToggle variant="icon" className="text-muted-foreground" />
        <AccountMenu invitingApp={invitingApp} invite={invite} isPassing={isPassing}>
          {accountItems}
        </AccountMenu>
      </TitleBar>
      <div className="relative flex min-h-0 flex-1">
        <AppRail />
        {children}
      </div>
    </div>
  )
}
