import { Crown } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { AiScoreBadge } from '../ai/AiScoreBadge.tsx'
import { SectorTag } from '../parts/marks.tsx'
import { Millions } from '../parts/money.tsx'
import type { FundDeal } from '../records/records.ts'
import { daysInStageClass } from './bands.ts'

/** A deal on the board: what it is, what it costs, and how long it has waited. */
export const DealCard = ({ deal }: { deal: FundDeal }) => (
  <div className="flex flex-col gap-1.5 px-2.5 py-2">
    <p className="flex items-start gap-2">
      <span className="line-clamp-2 min-w-0 flex-1 font-medium">{deal.title}</span>
      {deal.leadInvestor && (
        <Crown aria-label="We lead" className="mt-0.5 size-3.5 shrink-0 text-warning" />
      )}
    </p>
    <p className="-mt-1 truncate text-muted-foreground text-xs">
      {deal.companyName} · {deal.roundType}
    </p>
    <p className="flex items-center gap-2 text-xs tabular-nums">
      <Millions amount={deal.checkSize} className="font-medium" />
      <span className="min-w-0 flex-1 truncate text-muted-foreground">
        <SectorTag sector={deal.sector} />
      </span>
      <AiScoreBadge score={deal.aiScore} />
      <span
        title="Days in this stage"
        className={cn('shrink-0', daysInStageClass(deal.daysInStage))}
      >
        {deal.daysInStage}d
      </span>
    </p>
  </div>
)
