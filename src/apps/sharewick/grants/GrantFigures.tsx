import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { summarizeOutstanding } from '#lib/grants/budgetUnits.ts'
import { isOutstanding } from '#lib/grants/grant.ts'
import { daysUntilText } from '#lib/grants/journey.ts'
import { nextVestOf } from '#lib/grants/vesting.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useShareholders } from '../records/shareholders.ts'
import { useGrantBook } from './useGrantBook.ts'

/**
 * What can still be granted, and how far everything granted has come. Employees see what they own already
 * in place of the pool.
 */
export function GrantFigures() {
  const { companyId, format, restriction } = useEquity()
  const { shareholders } = useShareholders(companyId)
  const { grants, usage, policy, today, query } = useGrantBook()
  if (!query.data) return query.error ? null : <LoadingFigures />
  const count = format.formatNumber
  const year = usage.currentYear
  const running = grants.filter(isOutstanding)
  const { outstanding, vested, exercised, fromLeavers } = summarizeOutstanding(running, today)
  const next = nextVestOf(running, today)
  return (
    <FigureRow>
      {restriction === 'employee' ? (
        <Figure
          label="Shares you own"
          value={count(sum(shareholders.map((own) => (own.archived_at ? 0 : own.shares))))}
          detail="exercised, bought or awarded"
        />
      ) : (
        [
          <Figure
            key="pool"
            label="Left in the pool"
            value={count(usage.poolRemaining)}
            detail={
              fromLeavers > 0 ? `${count(fromLeavers)} from leavers` : `of ${count(usage.reserve)}`
            }
          />,
          <Figure
            key="year"
            label={`Granted in fiscal ${year?.fiscalYear ?? today.slice(0, 4)}`}
            value={count(year?.grantedThisYear ?? 0)}
            detail={
              policy.enabled && year
                ? `${year.overCeiling ? 'over' : 'of'} the budget of ${count(year.annualCeiling)}`
                : 'no yearly budget'
            }
          />,
        ]
      )}
      <Figure
        label="Vested"
        value={count(vested)}
        detail={
          exercised > 0
            ? `of ${count(outstanding)}, ${count(exercised)} exercised`
            : `of ${count(outstanding)} outstanding`
        }
      />
      <Figure
        label="Next to vest"
        value={next ? count(next.shares) : '—'}
        detail={
          next
            ? `${format.formatDate(next.date)}, ${daysUntilText(today, next.date)}`
            : 'nothing due'
        }
      />
    </FigureRow>
  )
}

/** Holds the place, so that the table below stays where it is. */
function LoadingFigures() {
  return (
    <FigureRow>
      {['Left in the pool', 'Granted', 'Vested', 'Next to vest'].map((label) => (
        <Figure
          key={label}
          label={label}
          value={<Skeleton className="my-1.5 w-24" />}
          detail={<Skeleton className="my-0.5 w-32" />}
        />
      ))}
    </FigureRow>
  )
}
