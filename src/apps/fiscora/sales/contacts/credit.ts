import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { creditStatus } from '#lib/trade/creditStatus.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { contacts } from '../../trade/choices.ts'

/** One question for the whole list, however many of its rows show a badge. */
const customersOwe = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora', 'credit-status', companyId],
    tables: ['ledgra_invoices'],
    enabled: companyId !== null,
    read: async () =>
      (await callDatabase('ledgra_customers_owe', { p_company_id: companyId! })) as Record<
        string,
        number
      >,
  })

export function useCreditStatus(contactId: string) {
  const { companyId } = useCompanyContext()
  const { rows } = contacts.useList(companyId)
  const { data: owed } = useQuery(customersOwe(companyId))
  const contact = rows.find(({ id }) => id === contactId)
  return contact && owed && creditStatus(contact, rows, owed)
}
