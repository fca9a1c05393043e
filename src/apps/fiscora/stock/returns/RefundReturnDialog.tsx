import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { advanceSalesReturn, type SalesReturn } from './salesReturns.ts'

const clearing = 'clearing'

interface RefundReturnDialogProps {
  goods: SalesReturn
  onClose: () => void
}

/** Gives a customer the money for returned goods, from the account it is paid from. */
export function RefundReturnDialog({ goods, onClose }: RefundReturnDialogProps) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const banks = bankAccounts.useList(companyId).rows.filter(({ is_active }) => is_active)
  const [account, setAccount] = useState<string>()
  const chosen = account ?? banks[0]?.id ?? clearing
  return (
    <FormDialog
      title={`Refund ${goods.rma_number}`}
      description={`${goods.contact?.name ?? 'The customer'} gets ${money(goods.refund_amount, goods.currency)} back.`}
      submitLabel="Refund"
      size="sm"
      onSubmit={async () =>
        void (await advanceSalesReturn(
          goods,
          'refunded',
          chosen === clearing ? {} : { bank_account_id: chosen },
        ))
      }
      onClose={onClose}
    >
      <Field label="Account">
        <Select
          options={[
            ...banks.map(({ id, account_name }) => ({ value: id, label: account_name })),
            { value: clearing, label: 'Clearing, until the bank shows it' },
          ]}
          value={chosen}
          onValueChange={setAccount}
        />
      </Field>
    </FormDialog>
  )
}
