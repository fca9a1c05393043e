import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { type PayBasis, unsettledPay } from '#lib/payroll/draft.ts'
import { isOfHr } from '#lib/payroll/people.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { settledSince, settleWithNext, type WholePayRun } from './payRuns.ts'

interface ChangedSinceProps {
  run: WholePayRun
  basis: Pick<PayBasis, 'employees' | 'leave'>
  canEdit: boolean
}

/** Says what has changed of the pay in a pay run since it was approved, and has the next one settle it. */
export function ChangedSince({ run, basis, canEdit }: ChangedSinceProps) {
  const { money } = useFinanceFormats()
  const company = useActiveCompany()
  const { data: settled } = useQuery(settledSince(run.id, true))
  const changes = useMemo(
    () => (settled ? unsettledPay(run, basis, settled) : []),
    [run, basis, settled],
  )
  if (changes.length === 0) return null
  // Whom payroll knows by itself has nobody who holds it until then.
  const held = changes.filter(({ line }) => isOfHr({ id: line.employee_id }))
  return (
    <Notice
      tone="warning"
      className="shrink-0"
      title="Pay for these days has changed since"
      actions={
        canEdit &&
        company &&
        held.length > 0 && (
          <CommandButton
            size="sm"
            command={{
              id: 'pay-run.settle',
              label: 'Settle with the next pay run',
              run: () => settleWithNext(company.workspace_id, run, held),
            }}
          />
        )
      }
    >
      <ul className="flex flex-wrap gap-x-4">
        {changes.slice(0, 5).map(({ line, amount }) => (
          <li key={line.id}>
            <bdi>{line.employee_name}</bdi>{' '}
            <span className="tabular-nums">
              {amount > 0 ? '+' : '−'}
              {money(Math.abs(amount), run.currency)}
            </span>
          </li>
        ))}
        {changes.length > 5 && <li>and {changes.length - 5} more</li>}
      </ul>
      {held.length < changes.length && (
        <p>Whom HR doesn’t know gets it by hand, on their next payslip.</p>
      )}
    </Notice>
  )
}
