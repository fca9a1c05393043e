import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'

interface HelpdeskStatCardProps {
  icon: LucideIcon
  label: string
  value: ReactNode
  /** What puts the figure in proportion. */
  sub?: ReactNode
  color: string
}

export const HelpdeskStatCard = ({
  icon: Icon,
  label,
  value,
  sub,
  color,
}: HelpdeskStatCardProps) => (
  <Card className="flex animate-appear flex-col gap-2">
    <p className="flex items-center gap-2 text-muted-foreground">
      <span
        className="grid size-7 shrink-0 place-items-center rounded-md text-white"
        style={{ background: color }}
      >
        <Icon aria-hidden className="size-4" />
      </span>
      {label}
    </p>
    <p className="font-semibold text-2xl tabular-nums tracking-tight">{value}</p>
    {sub && <p className="text-muted-foreground text-xs">{sub}</p>}
  </Card>
)
