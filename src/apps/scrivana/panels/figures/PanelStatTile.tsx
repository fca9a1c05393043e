import type { Icon } from '#core/ui/icon.ts'
import { StatCard } from '#core/ui/StatCard.tsx'

interface PanelStatTileProps {
  icon: Icon
  label: string
  value: string | number
  /** The icon's tint, as a text class. */
  color?: string
}

export const PanelStatTile = ({ color, ...props }: PanelStatTileProps) => (
  <StatCard {...props} ink={color} />
)
