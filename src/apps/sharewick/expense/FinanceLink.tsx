import { useState } from 'react'
import { Link } from 'react-router'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { Button, buttonClass } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { FinanceLinkDialog } from './FinanceLinkDialog.tsx'
import { ledgerAccounts, useFinanceBooks } from './financeBooks.ts'

/** Which books the expense goes to, or what is needed before it can. */
export function FinanceLink() {
  const { company, canEdit } = useEquity()
  const { choices, query, books, mayPost } = useFinanceBooks(company)
  const { rows: accounts } = ledgerAccounts.useList(books?.id)
  const [choosing, setChoosing] = useState(false)
  const nameOf = (id: string | null) => accounts.find((account) => account.id === id)?.name
  const choose = (label: string) =>
    canEdit && (
      <Button size="sm" variant="outline" onClick={() => setChoosing(true)}>
        {label}
      </Button>
    )

  if (!query.data) return null
  const names = [
    nameOf(company.ledgra_sbc_expense_account_id),
    nameOf(company.ledgra_apic_account_id),
  ]
  return (
    <>
      {books ? (
        <Notice
          title={`Posted to the books of ${books.name}`}
          actions={mayPost && choose('Change')}
        >
          {accounts.length > 0 &&
            (names.every(Boolean)
              ? `${names[0]} against ${names[1]}.`
              : 'An account is missing. Choose it to go on posting.')}
          {!mayPost && ' Someone who may post there takes it from here.'}
        </Notice>
      ) : company.ledgra_company_id ? (
        <Notice title="Posted to books that you can’t see">
          Someone with access to that finance company takes it from here.
        </Notice>
      ) : choices.length > 0 ? (
        <Notice title="Choose the books for this expense" actions={choose('Choose books')}>
          Postings wait here until it is known which finance company they go to.
        </Notice>
      ) : (
        <Notice
          title="There are no books to post to yet"
          actions={
            suiteApps().some(({ id }) => id === 'fiscora') && (
              <Link to="/fiscora" className={buttonClass('outline', 'sm')}>
                Open Fiscora
              </Link>
            )
          }
        >
          Once this workspace has a company in Fiscora, choose it here. Until then postings wait,
          and the journal lines for another ledger stand with the expense of your grants.
        </Notice>
      )}
      {choosing && <FinanceLinkDialog onClose={() => setChoosing(false)} />}
    </>
  )
}
