import { ChevronDown, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { DropdownMenu, MenuChoice } from '#core/ui/Menu.tsx'
import { type ChartPeriod, chartPeriods } from '#lib/reports/fiscalRange.ts'

const options = Object.entries(chartPeriods).map(([value, label]) => ({
  value: value as ChartPeriod,
  label,
}))

interface DashboardCardProps {
  title: string
  range: ChartPeriod
  onRangeChange: (range: ChartPeriod) => void
  children: ReactNode
}

/** A chart with its title and the period that it shows. */
export const DashboardCard = ({ title, range, onRangeChange, children }: DashboardCardProps) => (
  <Card className="flex h-76 min-w-0 flex-col">
    <div className="flex items-center justify-between gap-4">
      <h2 className="truncate font-semibold">{title}</h2>
      <DropdownMenu
        align="end"
        trigger={
          <Button
            variant="ghost"
            size="sm"
            aria-label={`${title} date range`}
            className="text-muted-foreground"
          >
            {chartPeriods[range]}
            <ChevronDown aria-hidden />
          </Button>
        }
      >
        <MenuChoice value={range} onValueChange={onRangeChange} options={options} />
      </DropdownMenu>
    </div>
    {children}
  </Card>
)

interface ChartErrorStateProps {
  onRetry: () => unknown
  message?: string
}

export const ChartErrorState = ({
  onRetry,
  message = "Couldn't load this chart.",
}: ChartErrorStateProps) => (
  <div role="alert" className="flex flex-1 flex-col items-center justify-center gap-2">
    <TriangleAlert aria-hidden className="size-5 text-warning" />
    <p className="text-muted-foreground">{message}</p>
    <Button variant="outline" size="sm" onClick={onRetry}>
      Retry
    </Button>
  </div>
)
