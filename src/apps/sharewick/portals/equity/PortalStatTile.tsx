import type { LucideIcon } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'

interface PortalStatTileProps {
  icon: LucideIcon
  label: string
  value: string
  tone?: 'emerald' | 'blue'
}

export function PortalStatTile({ icon: Icon, label, value, tone }: PortalStatTileProps) {
  return (
    <div className="rounded-2xl border bg-card p-4">
      <span
        className={cn(
          'grid size-8 place-items-center rounded-lg',
          tone === 'emerald' ? 'bg-success-tint text-success' : 'bg-primary-tint text-primary',
        )}
      >
        <Icon aria-hidden className="size-4" />
      </span>
      <p className="mt-3 wrap-anywhere font-semibold text-xl tabular-nums">{value}</p>
      <p className="text-muted-foreground text-sm">{label}</p>
    </div>
  )
}
