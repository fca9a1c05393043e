/*
 * Passes its props straight to the shared StatCard, where sub goes in as detail.
 */
import type { LucideIcon } from 'lucide-react'
import { StatCard } from '#core/ui/StatCard.tsx'

interface MarketplaceStatTileProps {
  icon: LucideIcon
  label: string
  value: string | number
  sub?: string
}

export const MarketplaceStatTile = ({ sub, ...props }: MarketplaceStatTileProps) => (
  <StatCard {...props} detail={sub} />
)
