import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { ledgerAccounts, linkFinance, proposeAccount, useFinanceBooks } from './financeBooks.ts'

/** Chooses the finance company that expense is posted to, and the two accounts of each entry. */
export function FinanceLinkDialog({ onClose }: { onClose: () => void }) {
  const { company } = useEquity()
  const { choices } = useFinanceBooks(company)
  const [books, setBooks] = useState(company.ledgra_company_id ?? choices[0]?.id ?? null)
  const { rows } = ledgerAccounts.useList(books)
  const accounts = rows.filter(({ is_active }) => is_active)
  const [chosen, setChosen] = useState<{ expense?: string; equity?: string }>({})

  /** What was chosen here, else what counts now, else what the chart suggests. */
  const accountFor = (type: 'expense' | 'equity') => {
    const now =
      type === 'expense' ? company.ledgra_sbc_expense_account_id : company.ledgra_apic_account_id
    return [chosen[type], now, proposeAccount(accounts, type)].find((id) =>
      accounts.some((account) => account.id === id),
    )
  }
  const accountField = (type: 'expense' | 'equity', label: string, help: string) => (
    <Field label={label} name={type} help={help}>
      <Combobox
        options={accounts
          .filter(({ account_type }) => account_type === type)
          .map(({ id, code, name }) => ({
            value: id,
            text: [code, name].filter(Boolean).join(' '),
          }))}
        value={accountFor(type) ?? null}
        onValueChange={(id) => setChosen((before) => ({ ...before, [type]: id }))}
        placeholder="Choose an account"
      />
    </Field>
  )

  const save = async () => {
    const expense = accountFor('expense')
    const equity = accountFor('equity')
    if (!books) return { books: 'Choose a finance company' }
    if (!expense) return { expense: 'Choose an account' }
    if (!equity) return { equity: 'Choose an account' }
    await linkFinance(company.id, {
      financeCompanyId: books,
      expenseAccountId: expense,
      equityAccountId: equity,
    })
  }

  return (
    <FormDialog
      size="sm"
      title="Books for expense"
      description={`Where the expense of ${company.name}’s grants is posted.`}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Finance company" name="books">
        <Combobox
          options={choices.map(({ id, name, base_currency }) => ({
            value: id,
            text: name,
            detail: base_currency,
          }))}
          value={books}
          onValueChange={setBooks}
        />
      </Field>
      {accountField('expense', 'Expense account', 'Debited each month.')}
      {accountField('equity', 'Equity account', 'Credited with the same amount.')}
    </FormDialog>
  )
}
