import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { PayoutAccount } from '#lib/expenses/reimbursements.ts'
import { readIban } from '#lib/payroll/iban.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

/** The bank accounts to which people are repaid: their own, or everyone's for whoever pays. */
export const payoutAccounts = defineRecords({
  table: 'ledgra_payout_accounts',
  key: 'fiscora-payout-accounts',
  scope: 'company_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Bank details saved', updated: 'Bank details saved' },
  alsoChanges: ['ledgra_audit_log'],
})

/** As banks take it: without the blanks that people read it by. */
const tidy = (text: string) => text.replace(/\s/g, '').toUpperCase()

/** The account to which payroll pays someone, for those who may know it. */
const payrollAccount = (companyId: string, userId: string) =>
  tableQuery({
    key: ['fiscora-payroll-account', companyId, userId],
    tables: ['ledgra_employees'],
    read: async () =>
      (await callDatabase('ledgra_payroll_account', {
        p_company_id: companyId,
        p_user_id: userId,
      })) as unknown as Omit<PayoutAccount, 'bic'> | null,
  })

interface PayoutAccountDialogProps {
  userId: string
  /** Whose they are, where they aren't the reader's own. */
  name?: string
  onClose: () => void
}

/** Where someone gets their money back. */
export function PayoutAccountDialog(props: PayoutAccountDialogProps) {
  const { companyId } = useCompanyContext()
  const { query } = payoutAccounts.useList(companyId)
  // The form begins with what is stored, so it waits for that.
  return query.data ? (
    <AccountForm {...props} companyId={companyId!} accounts={query.data} />
  ) : (
    <QueryView query={query} failure="The bank details could not be loaded.">
      {() => null}
    </QueryView>
  )
}

interface AccountFormProps extends PayoutAccountDialogProps {
  companyId: string
  accounts: NonNullable<ReturnType<typeof payoutAccounts.useList>['query']['data']>
}

function AccountForm({ userId, name, companyId, accounts, onClose }: AccountFormProps) {
  const stored = accounts.find((account) => account.user_id === userId)
  const ownName = usePeople([userId])(userId).name
  const [holder, setHolder] = useState<string>()
  const [iban, setIban] = useState(stored?.iban ?? '')
  const [bic, setBic] = useState(stored?.bic ?? '')
  const [number, setNumber] = useState(stored?.account_number ?? '')
  const [routing, setRouting] = useState(stored?.routing_number ?? '')
  const shownHolder = holder ?? stored?.account_holder ?? name ?? ownName

  const { data: paid } = useQuery(payrollAccount(companyId, userId))
  const paidAt = tidy(paid?.iban || paid?.account_number || '')
  const isSuggested = paidAt !== '' && ![iban, number].map(tidy).includes(paidAt)
  const take = () => {
    if (!paid) return
    setHolder(paid.account_holder)
    setIban(paid.iban ?? '')
    setBic('')
    setNumber(paid.account_number ?? '')
    setRouting(paid.routing_number ?? '')
  }

  const save = async () => {
    const mistakes = {
      holder: shownHolder.trim() ? undefined : 'Enter whose account it is.',
      iban:
        iban.trim() && !readIban(iban)
          ? 'This IBAN has a mistake in it.'
          : !iban.trim() && !(number.trim() && routing.trim())
            ? 'Enter an IBAN, or account and routing number.'
            : undefined,
      bic:
        bic.trim() && !/^[A-Z0-9]{8}([A-Z0-9]{3})?$/.test(tidy(bic))
          ? 'A BIC has 8 or 11 characters.'
          : undefined,
    }
    if (Object.values(mistakes).some(Boolean)) return mistakes
    await payoutAccounts.save(stored, {
      company_id: companyId,
      user_id: userId,
      account_holder: shownHolder.trim(),
      iban: tidy(iban) || null,
      bic: tidy(bic) || null,
      account_number: number.trim() || null,
      routing_number: routing.trim() || null,
    })
  }

  return (
    <FormDialog
      title={name ? `Bank details of ${name}` : 'Where I am repaid'}
      description="Only whoever pays reimbursements sees these."
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      {isSuggested && (
        <p className="col-span-full flex items-center justify-between gap-3 rounded-lg bg-muted px-3 py-2">
          <span className="min-w-0">
            Payroll pays {paid?.account_holder} at the account ending in {paidAt.slice(-4)}.
          </span>
          <Button size="sm" variant="outline" onClick={take}>
            Use it here
          </Button>
        </p>
      )}
      <Field label="Account holder" name="holder" className="col-span-2">
        <Input value={shownHolder} onValueChange={setHolder} />
      </Field>
      <Field label="IBAN" name="iban">
        <Input value={iban} autoComplete="off" spellCheck={false} onValueChange={setIban} />
      </Field>
      <Field label="BIC" name="bic" optional>
        <Input value={bic} autoComplete="off" spellCheck={false} onValueChange={setBic} />
      </Field>
      <Field label="Account number" name="number" help="Where there is no IBAN.">
        <Input value={number} autoComplete="off" onValueChange={setNumber} />
      </Field>
      <Field label="Routing number" name="routing" help="Of the bank, or its sort code.">
        <Input value={routing} autoComplete="off" onValueChange={setRouting} />
      </Field>
    </FormDialog>
  )
}
