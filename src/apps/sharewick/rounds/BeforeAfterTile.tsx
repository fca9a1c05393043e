import { ArrowRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'

interface BeforeAfterTileProps {
  label: ReactNode
  before: ReactNode
  after: ReactNode
  /** With its sign: "+4,000,000", "−12.50 pp". */
  delta?: string
}

/** One figure as it is and as it will be. */
export function BeforeAfterTile({ label, before, after, delta }: BeforeAfterTileProps) {
  return (
    <div className="min-w-0 rounded-md bg-muted px-3 py-2">
      <p className="truncate text-muted-foreground text-xs">{label}</p>
      <p className="flex items-center gap-1.5 tabular-nums">
        <span className="text-muted-foreground">{before}</span>
        <ArrowRight aria-label="becomes" className="size-3 shrink-0 text-muted-foreground" />
        <span className="font-semibold">{after}</span>
      </p>
      {delta && (
        <p
          className={cn(
            'text-xs tabular-nums',
            delta.startsWith('+') && 'text-success',
            /^[−-]/.test(delta) && 'text-warning',
          )}
        >
          {delta}
        </p>
      )}
    </div>
  )
}
