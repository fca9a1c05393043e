/*
 * Draws the icon of an app when the item's id is among the suite's apps, and otherwise the line
 * icon of its type on a coloured tile. The caller's className goes to either one, mostly for the
 * size.
 */
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { cn } from '#core/ui/cn.ts'
import { itemKinds, type MarketplaceItem } from './marketplaceData.ts'

/** An app's own icon, and for anything else the sign of its kind. */
export function ItemIcon({ item, className }: { item: MarketplaceItem; className?: string }) {
  if (suiteApps().some(({ id }) => id === item.id))
    return <AppIcon appId={item.id} className={className} />
  const { color, lineIcon: Icon } = itemKinds[item.type]
  return (
    <span
      className={cn(
        'flex size-6 shrink-0 items-center justify-center rounded-md',
        color,
        className,
      )}
    >
      <Icon aria-hidden className="size-3/5" />
    </span>
  )
}
