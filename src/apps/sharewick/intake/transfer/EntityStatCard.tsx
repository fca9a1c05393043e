import type { LucideIcon } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { Switch } from '#core/ui/Switch.tsx'

interface EntityStatCardProps {
  icon: LucideIcon
  title: string
  counts: { total: number; new: number; dup: number }
  included: boolean
  onIncludedChange: (included: boolean) => void
}

/** One kind of record in a file: how many there are, and whether they are imported. */
export function EntityStatCard({
  icon: Icon,
  title,
  counts,
  included,
  onIncludedChange,
}: EntityStatCardProps) {
  const isEmpty = counts.total === 0
  return (
    <Card className={cn('flex flex-col gap-2', isEmpty && 'opacity-50')}>
      <div className="flex items-center gap-2">
        <Icon aria-hidden className="size-4 text-muted-foreground" />
        <h3 className="min-w-0 flex-1 truncate font-medium">{title}</h3>
        <Switch
          aria-label={`Import ${title.toLowerCase()}`}
          checked={included && !isEmpty}
          disabled={isEmpty}
          onCheckedChange={onIncludedChange}
        />
      </div>
      <div className="flex items-center gap-2">
        <span className="mr-auto font-semibold text-xl tabular-nums">
          {writeFigure(counts.total)}
        </span>
        <Badge tone={counts.new > 0 ? 'primary' : 'neutral'}>{counts.new} new</Badge>
        {counts.dup > 0 && <Badge tone="outline">{counts.dup} dup</Badge>}
      </div>
    </Card>
  )
}
