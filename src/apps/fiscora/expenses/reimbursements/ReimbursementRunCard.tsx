import { writeDay } from '#core/ui/notation.ts'
import { plural } from '#lib/text.ts'
import { RunCard } from '../../trade/runs/RunCard.tsx'
import { methodLabel, type ReimbursementRun } from './useReimbursementRuns.ts'

interface ReimbursementRunCardProps {
  run: ReimbursementRun
  onOpen: () => void
}

export const ReimbursementRunCard = ({ run, onOpen }: ReimbursementRunCardProps) => (
  <RunCard
    run={run}
    title={run.run_number || 'Reimbursement Run'}
    summary={[
      writeDay(run.payment_date),
      plural(run.line_count, 'expense'),
      plural(run.employee_count, 'employee'),
      methodLabel(run.payment_method),
    ].join(' - ')}
    onOpen={onOpen}
  />
)
