import { cn } from '#core/ui/cn.ts'
import type { Icon } from '#core/ui/icon.ts'

interface PanelStatTileProps {
  icon: Icon
  label: string
  value: string | number
  /** The icon's tint, as a text class. */
  color?: string
}

export const PanelStatTile = ({ icon: Icon, label, value, color }: PanelStatTileProps) => (
  <div className="min-w-0 rounded-lg border bg-card px-3 py-2.5">
    <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
      <Icon aria-hidden className={cn('size-3.5 shrink-0', color)} />
      <span className="truncate">{label}</span>
    </p>
    <p className="wrap-anywhere mt-1 font-semibold text-xl tabular-nums">{value}</p>
  </div>
)
