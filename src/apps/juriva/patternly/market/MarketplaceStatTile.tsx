import type { LucideIcon } from 'lucide-react'
import { StatTile } from '#core/ui/Figure.tsx'

interface MarketplaceStatTileProps {
  icon: LucideIcon
  label: string
  value: string | number
  sub?: string
}

export const MarketplaceStatTile = ({ sub, ...props }: MarketplaceStatTileProps) => (
  <StatTile {...props} hint={sub} />
)
