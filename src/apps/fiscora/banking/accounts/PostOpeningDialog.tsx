import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { postingChanges } from '#lib/ledger/postingChanges.ts'
import { numberText, toNumber } from '#lib/number.ts'
import { total } from '#lib/reports/balances.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { ledgerSums } from '../../ledger/sums.ts'
import type { BankAccount } from './useBankAccounts.ts'

interface PostOpeningDialogProps {
  account: Pick<BankAccount, 'id' | 'account_id' | 'account_name' | 'currency' | 'balance'>
  onClose: () => void
}

/** Puts into the ledger what a bank account held before its first line. */
export function PostOpeningDialog({ account, onClose }: PostOpeningDialogProps) {
  const company = useActiveCompany()
  const { data, isPending } = useQuery(ledgerSums(company?.id ?? null, { by: ['month'] }))
  if (isPending) return null
  const known = (data ?? []).filter(({ account_id }) => account_id === account.account_id)
  const booked = total(known.flatMap(({ debit, credit }) => [debit, -credit]))
  const first = known.flatMap(({ month }) => month ?? []).sort()[0]
  const isComparable = known.length === 0 || account.currency === company?.base_currency
  return (
    <OpeningForm
      account={account}
      // What the ledger knows has come since.
      missing={isComparable ? total([account.balance, -booked]) : 0}
      day={first ? addDays(first, -1) : localToday()}
      onClose={onClose}
    />
  )
}

interface OpeningFormProps extends PostOpeningDialogProps {
  missing: number
  day: Day
}

function OpeningForm({ account, missing, day: proposed, onClose }: OpeningFormProps) {
  const [amount, setAmount] = useState(missing ? numberText(missing) : '')
  const [day, setDay] = useState<Day | null>(proposed)
  const post = async () => {
    if (!day) return { day: 'Enter the day.' }
    await write({
      run: () =>
        callDatabase('ledgra_post_bank_opening', {
          p_bank_account_id: account.id,
          p_date: day,
          p_amount: toNumber(amount),
        }),
      changes: postingChanges,
      success: 'Opening balance posted',
      failure: false,
    })
  }
  return (
    <FormDialog
      title="Post the opening balance?"
      description={`The ledger doesn’t know yet what ${account.account_name} held at the beginning. It is posted against Opening Balance Equity. Leave it out if you bring in all opening balances from another program.`}
      submitLabel="Post"
      size="sm"
      canSubmit={toNumber(amount) !== 0}
      onSubmit={post}
      onClose={onClose}
    >
      <Field label="It held">
        <NumericInput
          value={amount}
          currency={account.currency}
          allowNegative
          prefix={account.currency}
          onChange={setAmount}
        />
      </Field>
      <Field label="At the end of" name="day">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
    </FormDialog>
  )
}
