import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { BackendError } from '#core/data/errors.ts'
import { Button } from '#core/ui/Button.tsx'
import { suggestClassificationTemplate } from '#lib/banking/classificationTemplates.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { bankAccounts } from '../../trade/choices.ts'
import {
  classifyTransaction,
  postTransaction,
  recognisedLine,
} from '../transactions/bankTransactions.ts'
import { type Classification, ClassifyFields } from '../transactions/ClassifyFields.tsx'
import { PostingFailure } from '../transactions/PostingFailure.tsx'
import { RecognisedText } from '../transactions/RecognisedText.tsx'
import { type StatementLine, showSettled } from './reconciliationDesk.ts'

interface CreateEntryFormProps {
  line: StatementLine
  onDone: () => void
  onClose?: () => void
}

/** Writes the entry that the books lack for a line of the bank, which is settled by it. */
export function CreateEntryForm({ line, onDone, onClose }: CreateEntryFormProps) {
  const { companyId } = useCompanyContext()
  const { data: chart = [] } = useQuery(accounts.list(companyId))
  const bank = bankAccounts.useList(companyId).rows.find(({ id }) => id === line.bank_account_id)
  const suggestion = useMemo(() => suggestClassificationTemplate(line, chart), [line, chart])
  const [typed, setTyped] = useState<Partial<Classification>>({})
  const [isBusy, setIsBusy] = useState(false)
  const [failure, setFailure] = useState<unknown>()
  const recognised = useQuery(recognisedLine(line.id, !line.contra_account_id)).data
  const values: Classification = {
    contra_account_id:
      line.contra_account_id ?? recognised?.account_id ?? suggestion?.accountId ?? '',
    contact_id:
      line.contact_id ??
      (recognised && recognised.kind !== 'transfer' ? recognised.contact_id : ''),
    tax_rate_id: line.tax_rate_id ?? '',
    notes: line.classification_notes ?? '',
    ...typed,
  }

  const post = async (keepsCredit = false) => {
    if (isBusy || !values.contra_account_id) return
    setIsBusy(true)
    setFailure(undefined)
    const chosen = {
      contra_account_id: values.contra_account_id,
      contact_id: values.contact_id || null,
      tax_rate_id: values.tax_rate_id || null,
    }
    try {
      await classifyTransaction(line, { ...chosen, notes: values.notes, source: 'manual' })
      const classification_notes = values.notes.trim() || null
      const txn = { ...line, ...chosen, classification_notes }
      await postTransaction(companyId!, txn, keepsCredit)
      showSettled(line.id)
      onDone()
    } catch (error) {
      if (error instanceof BackendError) error.isShown = true
      setFailure(error)
      setIsBusy(false)
    }
  }

  return (
    <form
      aria-label="Create entry"
      className="@container flex flex-col gap-3"
      onSubmit={(event) => {
        event.preventDefault()
        void post()
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || !onClose || event.defaultPrevented) return
        event.stopPropagation()
        onClose()
      }}
    >
      {recognised?.account_id ? (
        <p>
          <RecognisedText recognised={recognised} amount={Number(line.amount)} />
        </p>
      ) : (
        !onClose && (
          <p className="text-muted-foreground">
            Nothing in the books fits this amount. Say what it was, and it is posted and matched.
          </p>
        )
      )}
      <div className="grid @md:grid-cols-2 grid-cols-1 items-start gap-3">
        <ClassifyFields
          values={values}
          onChange={(change) => setTyped((now) => ({ ...now, ...change }))}
          without={bank?.account_id ? [bank.account_id] : undefined}
        />
      </div>
      <PostingFailure
        error={failure}
        fallback="Create failed"
        onKeepCredit={() => void post(true)}
      />
      <div className="flex justify-end gap-2">
        {onClose && (
          <Button variant="ghost" size="sm" onClick={onClose}>
            Cancel
          </Button>
        )}
        <Button type="submit" size="sm" busy={isBusy} disabled={!values.contra_account_id}>
          Create and match
        </Button>
      </div>
    </form>
  )
}
