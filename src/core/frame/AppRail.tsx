import { NavLink } from 'react-router'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { shownOrder, useDisabledPlugins, useMarketplaceState } from '#core/apps/addIns.ts'
import { ownApp } from '#core/apps/suiteApps.ts'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { useOpenApps } from '#core/workspaces/useOpenApps.ts'

/** One's own apps at the left edge of the window, in the suite alone: a product of its own has nothing beside it. */
export function AppRail() {
  const hasRoom = useMediaQuery('(min-width: 1100px)')
  return ownApp() || !hasRoom ? null : <Rail />
}

function Rail() {
  const { isLoading, installed, disabled, order } = useMarketplaceState()
  const disabledForAll = useDisabledPlugins()
  const apps = useOpenApps().filter(({ id }) => installed.includes(id))
  const shown = shownOrder(apps, order, [...disabled, ...disabledForAll])
  if (!isLoading && shown.length === 0) return null
  return (
    <nav
      aria-label="Your apps"
      className="flex w-12 shrink-0 flex-col items-center gap-1 overflow-y-auto border-r bg-card py-2 [scrollbar-width:none]"
    >
      {shown.map(({ id, title, route }) => (
        <Tooltip key={id} side="right" content={title}>
          <NavLink
            to={route}
            aria-label={`Open ${title}`}
            className={({ isActive }) =>
              cn(
                'flex size-9 shrink-0 items-center justify-center rounded-md hover:bg-accent',
                isActive && 'bg-accent',
              )
            }
          >
            <AppIcon appId={id} className="size-5.5" />
          </NavLink>
        </Tooltip>
      ))}
    </nav>
  )
}
