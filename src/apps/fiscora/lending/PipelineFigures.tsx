import { FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { LoanPipelineStats } from '#lib/lending/pipelineStats.ts'
import { LoanStatTile } from './LoanBadges.tsx'

const percent = (part: number) => `${Math.round(part * 100)}%`

/** How the pipeline stands, at a glance. */
export function PipelineFigures({ stats }: { stats: LoanPipelineStats }) {
  const late = stats.slaBreaches.length
  return (
    <FigureRow>
      <LoanStatTile
        label="In the pipeline"
        value={writeFigure(stats.inFlight)}
        hint={`${writeFigure(stats.totalSubmitted)} in all`}
      />
      <LoanStatTile
        label={`Over ${stats.slaThresholdDays} days`}
        value={writeFigure(late)}
        tone={late > 0 ? 'red' : undefined}
        hint={late > 0 ? `longest ${Math.floor(stats.slaBreaches[0]!.daysInStage)} days` : 'none'}
      />
      <LoanStatTile
        label="Approved"
        value={percent(stats.approvalRate)}
        tone={stats.approvalRate > 0 ? 'emerald' : undefined}
        hint="of decided"
      />
      <LoanStatTile label="Rejected" value={percent(stats.rejectionRate)} hint="of decided" />
      <LoanStatTile label="Withdrawn" value={percent(stats.withdrawalRate)} hint="of submitted" />
    </FigureRow>
  )
}
