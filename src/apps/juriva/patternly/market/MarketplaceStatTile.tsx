import type { LucideIcon } from 'lucide-react'

interface MarketplaceStatTileProps {
  icon: LucideIcon
  label: string
  value: string | number
  sub?: string
}

export const MarketplaceStatTile = ({
  icon: Icon,
  label,
  value,
  sub,
}: MarketplaceStatTileProps) => (
  <div className="min-w-0 rounded-lg border px-3 py-2">
    <p className="flex items-center gap-1.5 text-2xs text-muted-foreground uppercase">
      <Icon aria-hidden className="size-3 shrink-0" /> <span className="truncate">{label}</span>
    </p>
    <p className="font-bold text-lg tabular-nums">{value}</p>
    {sub && <p className="truncate text-muted-foreground text-xs">{sub}</p>}
  </div>
)
