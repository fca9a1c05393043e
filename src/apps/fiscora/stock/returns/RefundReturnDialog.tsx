import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import type { Day } from '#lib/day.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { MoneyPlaceField, useMoneyPlace } from '../../trade/MoneyPlace.tsx'
import { advanceSalesReturn, type SalesReturn } from './salesReturns.ts'

interface RefundReturnDialogProps {
  goods: SalesReturn
  onClose: () => void
}

/** Gives a customer the money for returned goods, from the account it is paid from. */
export function RefundReturnDialog({ goods, onClose }: RefundReturnDialogProps) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const place = useMoneyPlace(companyId, goods.currency)
  const [date, setDate] = useState<Day | null>(goods.return_date)
  return (
    <FormDialog
      title={`Refund ${goods.rma_number}`}
      description={`${goods.contact?.name ?? 'The customer'} gets ${money(goods.refund_amount, goods.currency)} back.`}
      submitLabel="Refund"
      size="sm"
      onSubmit={async () =>
        void (await advanceSalesReturn(goods, 'refunded', {
          date,
          ...(place.bankAccountId && { bank_account_id: place.bankAccountId }),
        }))
      }
      onClose={onClose}
      canSubmit={date !== null}
    >
      <MoneyPlaceField place={place} />
      <Field label="Paid on">
        <DatePicker value={date} onValueChange={setDate} min={goods.return_date} />
      </Field>
    </FormDialog>
  )
}
