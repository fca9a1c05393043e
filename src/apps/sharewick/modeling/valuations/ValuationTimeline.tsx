import { lazy, type Ref, Suspense } from 'react'
import { openFile } from '#core/files/openFile.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useFigures } from '../../parts/useFigures.ts'
import { Change } from './Change.tsx'
import { methodologyLabel } from './methodologies.ts'
import { SafeHarborChip } from './SafeHarborChip.tsx'
import { buildValuationSeries, type ShownValuation } from './valuationSeries.ts'

const ValuationChart = lazy(() => import('./ValuationChart.tsx'))

interface ValuationTimelineProps {
  valuations: ShownValuation[]
  selected: string | undefined
  onSelect: (id: string | undefined) => void
  panel: Ref<HTMLDivElement>
}

/** The value of a share over time, and each valuation behind it. */
export function ValuationTimeline({
  valuations,
  selected,
  onSelect,
  panel,
}: ValuationTimelineProps) {
  return (
    <div ref={panel} className="flex flex-col gap-3">
      <Card className="h-64">
        {/* The cards below say the same in words. */}
        <div aria-hidden className="h-full">
          <Suspense fallback={<Skeleton className="h-full" />}>
            <ValuationChart points={buildValuationSeries(valuations)} valuations={valuations} />
          </Suspense>
        </div>
      </Card>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
        {valuations.map((valuation) => (
          <ValuationCard
            key={valuation.id}
            valuation={valuation}
            isSelected={valuation.id === selected}
            onSelect={() => onSelect(valuation.id === selected ? undefined : valuation.id)}
          />
        ))}
      </ul>
    </div>
  )
}

interface ValuationCardProps {
  valuation: ShownValuation
  isSelected: boolean
  onSelect: () => void
}

function ValuationCard({ valuation, isSelected, onSelect }: ValuationCardProps) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  const { report_url: report, deltaPct } = valuation
  return (
    <li
      className={cn(
        'relative flex flex-col gap-2 rounded-lg border bg-card p-4 hover:border-input',
        isSelected && 'border-ring bg-selected',
      )}
    >
      <div className="flex items-baseline justify-between gap-3">
        <button
          type="button"
          aria-pressed={isSelected}
          onClick={onSelect}
          className="font-semibold text-lg tabular-nums after:absolute after:inset-0"
        >
          {formatPrice(valuation.fmv_per_share)}
        </button>
        {deltaPct !== undefined && <Change percent={deltaPct} />}
      </div>
      <p className="text-muted-foreground text-xs">
        {format.formatDate(valuation.valuation_date)} · {valuation.daysSince}d ago
        {valuation.is_active && <span className="text-success"> ● Active</span>}
      </p>
      <p className="flex min-w-0 items-center gap-2">
        <Badge tone="outline">{methodologyLabel(valuation.methodology)}</Badge>
        <span className="truncate text-muted-foreground text-xs">{valuation.valuation_firm}</span>
      </p>
      <div className="mt-auto flex items-center justify-between">
        <SafeHarborChip status={valuation.sh} withDays />
        {report && (
          <Button
            variant="link"
            size="sm"
            className="relative z-1 h-5 px-0"
            onClick={() => openFile(report)}
          >
            Report
          </Button>
        )}
      </div>
    </li>
  )
}
