import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { RunCard } from '../../trade/runs/RunCard.tsx'
import { type PaymentRun, stateOf } from './paymentRuns.ts'

interface PaymentRunCardProps {
  run: PaymentRun
  onOpen: () => void
}

export function PaymentRunCard({ run, onOpen }: PaymentRunCardProps) {
  const { day } = useFinanceFormats()
  return (
    <RunCard
      run={run}
      title={run.run_number || 'Payment Run'}
      status={stateOf(run)}
      label={`Open payment run ${run.run_number || run.id}`}
      summary={[
        day(run.payment_date),
        plural(run.line_count, 'bill'),
        run.payment_method.replace('_', ' '),
      ].join(' · ')}
      onOpen={onOpen}
    />
  )
}
