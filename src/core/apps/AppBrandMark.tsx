import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { AppIcon } from './AppIcon.tsx'
import { suiteApps } from './suiteApps.ts'

interface AppBrandMarkProps {
  appId: string
  /** The app's own title unless given. */
  label?: string
  /** Shows the icon alone, centred. */
  collapsed?: boolean
  iconClassName?: string
  iconContainerClassName?: string
  /** A quiet line under the name. */
  children?: ReactNode
}

/** An app's icon with its name, for the head of its sidebar. */
export function AppBrandMark({
  appId,
  label = suiteApps().find(({ id }) => id === appId)?.title ?? appId,
  collapsed,
  iconClassName,
  iconContainerClassName,
  children,
}: AppBrandMarkProps) {
  return (
    <div className={cn('flex min-w-0 items-center gap-2', collapsed && 'justify-center')}>
      <span className={cn('flex shrink-0', iconContainerClassName)}>
        <AppIcon appId={appId} className={iconClassName} />
      </span>
      <span className={collapsed ? 'sr-only' : 'min-w-0'}>
        <span className="block truncate font-semibold text-base">{label}</span>
        {children && <span className="block text-muted-foreground text-xs">{children}</span>}
      </span>
    </div>
  )
}
