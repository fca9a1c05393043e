/*
 * Picks what a person can do with a marketplace item and draws it as buttons or a short text. The
 * item's id, looked up among the suite's apps, decides between one button that leads to its route
 * and the pair of Install and Open. What is installed comes from the marketplace state, so after
 * an install the button gives way to a label.
 */
import { Check } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useMarketplaceState } from '#core/apps/addIns.ts'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { Button } from '#core/ui/Button.tsx'
import { useSuperAdmin } from '#core/workspaces/suiteFlags.ts'
import { itemKinds, type MarketplaceItem } from './marketplaceData.ts'

/**
 * The one thing to do with an item. Apps and add-ins can be put into one's own sidebar; whatever else there is
 * happens in its app, and the button leads there.
 */
export function ItemAction({ item }: { item: MarketplaceItem }) {
  const { installed, install } = useMarketplaceState()
  const { isSuperAdmin } = useSuperAdmin()
  const navigate = useNavigate()
  const { actionLabel, installedLabel } = itemKinds[item.type]
  const isApp = suiteApps().some(({ id }) => id === item.id)
  const isInstalled = installed.includes(item.id)
  // An item without a route leads nowhere, and the click has no effect.
  const open = () => item.appRoute && navigate(item.appRoute)
  // Asked before the kind of item matters, so that neither Install nor Open shows here without the
  // role.
  if (item.appRoute?.startsWith('/wardel') && !isSuperAdmin) {
    return <span className="text-muted-foreground text-xs">An administrator sets this up</span>
  }
  if (!isApp) {
    return (
      <Button variant="outline" size="sm" onClick={open}>
        {actionLabel}
      </Button>
    )
  }
  return (
    <span className="flex items-center gap-2">
      {isInstalled ? (
        <span className="flex items-center gap-1 text-success text-xs">
          <Check aria-hidden className="size-3.5" /> {installedLabel}
        </span>
      ) : (
        <Button variant="ghost" size="sm" onClick={() => install(item.id)}>
          Install
        </Button>
      )}
      <Button variant="outline" size="sm" onClick={open}>
        Open
      </Button>
    </span>
  )
}
