import { Ban, ChevronRight, FileDown } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { costOf } from '#lib/fraction.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { useFigures } from '../parts/useFigures.ts'
import type { OptionGrant } from '../records/grants.ts'
import type { Decision } from './DecisionDialog.tsx'
import { ExerciseTaxBreakdown } from './ExerciseTaxBreakdown.tsx'
import { type ExerciseRequest, exerciseStatuses } from './exerciseRequests.ts'
import { exportExercisePdf } from './exportExercisePdf.ts'
import { useIsMine } from './useIsMine.ts'
import { useTaxEstimate } from './useTaxEstimate.ts'

interface ExerciseRequestRowProps {
  request: ExerciseRequest
  /** Missing when it is not among the company's grants. */
  grant?: OptionGrant
  /** Whether the tax estimate stands below. */
  open: boolean
  onToggle: () => void
  onDecide: (action: Decision['action']) => void
}

export function ExerciseRequestRow({
  request,
  grant,
  open,
  onToggle,
  onDecide,
}: ExerciseRequestRowProps) {
  const { company, canEdit, format } = useEquity()
  const { formatPrice } = useFigures()
  const estimateTax = useTaxEstimate()
  const estimate = grant && estimateTax(request, grant)
  const cost = costOf(request.shares, request.strike_price_at_request)
  // Someone else decides on one's own options.
  const isOwn = useIsMine()(grant)
  const cellClass = 'px-3 py-2 align-top'

  return (
    <>
      <tr className="border-t">
        <td className={cellClass}>
          <p className="truncate font-medium">{grant?.recipient_name ?? '—'}</p>
          <p className="truncate text-muted-foreground text-xs">
            {request.requested_by_email || grant?.recipient_email || '—'}
          </p>
          {estimate && (
            <button
              type="button"
              aria-expanded={open}
              onClick={onToggle}
              className="mt-0.5 flex items-center gap-1 whitespace-nowrap rounded-sm text-primary text-xs hover:underline"
            >
              <ChevronRight
                aria-hidden
                className={cn('size-3 transition-transform', open && 'rotate-90')}
              />
              {open ? 'Hide tax estimate' : 'Show tax estimate'}
            </button>
          )}
        </td>
        <td className={cn(cellClass, 'text-right tabular-nums')}>
          {format.formatNumber(request.shares)}
        </td>
        <td className={cn(cellClass, 'text-right tabular-nums')}>
          {format.formatCurrency(cost)}
          <p className="text-muted-foreground text-xs capitalize">
            {request.payment_method.replaceAll('_', ' ')}
          </p>
        </td>
        <td className={cellClass}>{format.formatDate(request.exercise_date)}</td>
        <td className={cellClass}>
          <StoredStatus status={request.status} words={exerciseStatuses} />
          {request.decision_reason && (
            <p className="text-muted-foreground text-xs">{request.decision_reason}</p>
          )}
        </td>
        <td className={cellClass}>
          <div className="flex items-center justify-end gap-1">
            {request.status === 'pending' ? (
              isOwn ? (
                <Button size="sm" variant="ghost" onClick={() => onDecide('cancel')}>
                  Withdraw
                </Button>
              ) : (
                canEdit && (
                  <>
                    <IconButton
                      icon={Ban}
                      size="icon-sm"
                      label="Withdraw for the holder"
                      onClick={() => onDecide('cancel')}
                    />
                    <Button size="sm" variant="ghost" onClick={() => onDecide('decline')}>
                      Decline
                    </Button>
                    <Button size="sm" variant="outline" onClick={() => onDecide('approve')}>
                      Approve
                    </Button>
                  </>
                )
              )
            ) : (
              <>
                <span className="text-muted-foreground">
                  {request.decided_at ? format.formatDate(request.decided_at) : '—'}
                </span>
                {request.status === 'approved' && estimate && (
                  <Button
                    size="sm"
                    variant="ghost"
                    onClick={() =>
                      exportExercisePdf({
                        company: company.name,
                        request,
                        grant,
                        estimate,
                        format,
                        formatPrice,
                      })
                    }
                  >
                    <FileDown aria-hidden />
                    PDF
                  </Button>
                )}
              </>
            )}
          </div>
        </td>
      </tr>
      {open && estimate && (
        <tr className="bg-muted">
          <td colSpan={6} className="p-4">
            <ExerciseTaxBreakdown estimate={estimate} />
          </td>
        </tr>
      )}
    </>
  )
}
