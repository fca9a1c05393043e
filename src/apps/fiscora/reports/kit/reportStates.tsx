import { ChartNoAxesCombined } from 'lucide-react'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { FinanceEmptyState } from '../../kit/states.tsx'

const widths = ['38%', '52%', '44%', '60%', '35%', '48%', '41%', '55%']

/** The rows that are still coming: a name on the left, a figure on the right. */
export const ReportLoading = () => (
  <div
    role="status"
    aria-label="Loading the report"
    className="animate-appear-late divide-y rounded-lg border bg-card"
  >
    {widths.map((width) => (
      <div key={width} className="flex h-9 items-center justify-between px-4">
        <div className="flex-1">
          <Skeleton style={{ width }} />
        </div>
        <Skeleton className="w-20" />
      </div>
    ))}
  </div>
)

export const ReportEmptyMessage = ({ message }: { message: string }) => (
  <FinanceEmptyState icon={ChartNoAxesCombined} title={message} />
)
