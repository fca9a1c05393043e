import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { endsClosing } from '#lib/equity/reopenRound.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { transactionLook } from '../parts/transactionTypes.ts'
import { useNames } from '../parts/useNames.ts'
import { changeCapTable } from '../records/changeCapTable.ts'
import { useRounds } from '../records/rounds.ts'
import type { EquityTransaction } from '../records/transactions.ts'
import { whatGoesBack } from '../rounds/takeBackClosing.ts'

interface ReverseDialogProps {
  transaction: EquityTransaction
  ledger: readonly EquityTransaction[]
  /** The shares that no earlier reversal has taken back. */
  left: number
  onClose: () => void
}

/** Takes a transaction back with an entry of its own, so that both stay on record. */
export function ReverseDialog({ transaction, ledger, left, onClose }: ReverseDialogProps) {
  const { companyId, format } = useEquity()
  const { partiesOf } = useNames()
  const [entryId] = useState(() => crypto.randomUUID())
  const [shares, setShares] = useState(String(left))
  const { label } = transactionLook(transaction.transaction_type)
  // A SAFE converts as a whole, and so it is given back.
  const isWhole = transaction.transaction_type === 'conversion'
  const round = useRounds(companyId).rounds.find(({ id }) => id === transaction.round_id)
  const closing =
    round && toNumber(shares) === left && endsClosing(transaction, round, ledger)
      ? round
      : undefined

  const reverse = async () => {
    const count = toNumber(shares)
    if (!(count > 0) || count > left) {
      return { shares: `Choose from 1 to ${format.formatNumber(left)} shares.` }
    }
    await changeCapTable(
      companyId,
      { type: 'reversal', transactionId: transaction.id, shares: count },
      closing ? `${closing.name} is open again` : `Took back ${format.formatNumber(count)} shares`,
      entryId,
    )
  }

  return (
    <FormDialog
      size="sm"
      title="Undo this transaction?"
      description={`${label} of ${format.formatNumber(transaction.shares)} shares, ${format.formatDate(transaction.created_at)}: ${partiesOf(transaction)}`}
      submitLabel={closing ? 'Take back the closing' : 'Undo'}
      onSubmit={reverse}
      onClose={onClose}
    >
      {!isWhole && (
        <Field
          label="Shares to take back"
          name="shares"
          help={closing ? undefined : 'Both entries stay in the ledger.'}
        >
          <NumericInput value={shares} onChange={setShares} />
        </Field>
      )}
      {closing ? (
        <Notice tone="warning" title={`This takes back the closing of ${closing.name}`}>
          {whatGoesBack(closing, ledger, format)}
        </Notice>
      ) : (
        isWhole && (
          <p>
            The shares go back to the company, and the SAFE is outstanding again.
            {round && ` Once it is corrected, it can join ${round.name} from the round’s menu.`}
          </p>
        )
      )}
    </FormDialog>
  )
}
