import type { LucideIcon } from 'lucide-react'

interface GrantFactTileProps {
  icon: LucideIcon
  label: string
  value: string
}

export function GrantFactTile({ icon: Icon, label, value }: GrantFactTileProps) {
  return (
    <div className="min-w-0 rounded-2xl border bg-card p-4">
      <Icon aria-hidden className="size-4 text-muted-foreground" />
      <dt className="mt-2 truncate text-muted-foreground text-xs uppercase tracking-wide">
        {label}
      </dt>
      <dd className="wrap-anywhere font-semibold text-lg tabular-nums" title={value}>
        {value}
      </dd>
    </div>
  )
}
