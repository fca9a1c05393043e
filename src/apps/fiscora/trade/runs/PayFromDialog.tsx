import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { PayFromSelect, usualBank } from '../PayFromSelect.tsx'

interface PayFromDialogProps {
  run: { total_amount: number; currency: string }
  banks: readonly Row<'ledgra_bank_accounts'>[]
  label: string
  submitLabel: string
  onPay: (bankAccountId: string) => Promise<unknown>
  onClose: () => void
}

/** Asks which account a run without one is paid from. */
export function PayFromDialog({
  run,
  banks,
  label,
  submitLabel,
  onPay,
  onClose,
}: PayFromDialogProps) {
  const { money } = useFinanceFormats()
  const [chosen, setChosen] = useState<string>()
  const bank = chosen ?? usualBank(banks, run.currency)?.id
  return (
    <FormDialog
      title={`Pay ${money(run.total_amount, run.currency)}`}
      submitLabel={submitLabel}
      size="sm"
      canSubmit={bank !== undefined}
      onSubmit={async () => {
        if (bank) await onPay(bank)
      }}
      onClose={onClose}
    >
      <Field label={label}>
        <PayFromSelect banks={banks} value={bank} onValueChange={setChosen} />
      </Field>
    </FormDialog>
  )
}
