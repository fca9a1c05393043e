import { useState } from 'react'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { typedNumber } from '#lib/number.ts'
import { approvePayRun, type WholePayRun } from './payRuns.ts'
import { RateField } from './RateField.tsx'

/** Asks for the rate without which a pay run in another currency can't be booked. */
export function ApproveDialog({ run, onClose }: { run: WholePayRun; onClose: () => void }) {
  const [rate, setRate] = useState('')
  return (
    <FormDialog
      title={`Approve ${run.run_number}`}
      description="The books are kept in another currency, so this pay run needs a rate."
      submitLabel="Approve"
      size="sm"
      onSubmit={() => approvePayRun(run, typedNumber(rate))}
      onClose={onClose}
    >
      <RateField
        required
        currency={run.currency}
        day={run.payment_date}
        value={rate}
        onChange={setRate}
        className="col-span-2"
      />
    </FormDialog>
  )
}
