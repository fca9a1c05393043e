import { Bar } from '#core/ui/Bar.tsx'
import type { HolderVesting } from './holderLines.ts'

/** How much of somebody's options has vested. */
export const VestingProgressBar = ({ vestedPercent, cliffMonths, totalMonths }: HolderVesting) => (
  <span className="flex flex-col gap-0.5">
    <span className="flex items-center gap-2 text-xs leading-3">
      <Bar fraction={vestedPercent / 100} className="h-1.5" />
      <span className="tabular-nums">{vestedPercent}%</span>
    </span>
    {cliffMonths && totalMonths ? (
      <span className="truncate text-2xs leading-3 text-muted-foreground">
        {cliffMonths}mo cliff · {totalMonths}mo total
      </span>
    ) : null}
  </span>
)
