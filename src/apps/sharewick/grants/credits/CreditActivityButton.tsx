import { Plus } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import type { CreditActivity } from '#lib/grants/creditMatrices.ts'

interface CreditActivityButtonProps {
  activity: CreditActivity
  /** The category's credits have reached their cap. */
  isFull: boolean
  onLog: () => void
}

/** Logs one contribution of this kind. */
export function CreditActivityButton({ activity, isFull, onLog }: CreditActivityButtonProps) {
  const { label, credits, perUnit, description } = activity
  return (
    <button
      type="button"
      disabled={isFull}
      title={isFull ? undefined : description}
      onClick={onLog}
      className="group flex w-full flex-col rounded-md border px-2.5 py-1.5 text-left transition-colors enabled:hover:bg-muted disabled:opacity-60"
    >
      <span className="flex w-full items-baseline justify-between gap-3">
        <span>{label}</span>
        <span className="shrink-0 text-muted-foreground text-xs tabular-nums">
          +{credits}
          {perUnit && `/${perUnit}`}
        </span>
      </span>
      {isFull ? (
        <span className="text-muted-foreground text-xs">
          Category at cap — further credits won't count
        </span>
      ) : (
        <span className="relative w-full text-muted-foreground text-xs">
          <span className={cn(description && 'line-clamp-2')}>{description}</span>
          <span className="absolute right-0 bottom-0 hidden items-center gap-1 bg-muted pl-2 text-primary group-hover:flex group-focus-visible:flex">
            <Plus aria-hidden className="size-3" /> Log this
          </span>
        </span>
      )}
    </button>
  )
}
