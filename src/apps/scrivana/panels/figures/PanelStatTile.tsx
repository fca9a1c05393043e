import { StatTile } from '#core/ui/Figure.tsx'
import type { Icon } from '#core/ui/icon.ts'

interface PanelStatTileProps {
  icon: Icon
  label: string
  value: string | number
  /** The icon's tint, as a text class. */
  color?: string
}

export const PanelStatTile = ({ color, ...props }: PanelStatTileProps) => (
  <StatTile {...props} ink={color} />
)
