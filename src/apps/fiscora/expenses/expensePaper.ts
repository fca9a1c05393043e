import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { localToday } from '#lib/day.ts'
import { buildExpenseReceipt } from '#lib/expenses/buildExpenseReceipt.ts'
import type { FinanceExpense } from '#lib/expenses/expenses.ts'
import type { FinanceCompany } from '../frame/companies.ts'
import { inlineLogo } from '../trade/papers/inlineLogo.ts'
import { writeTradePaper } from '../trade/papers/tradePapers.ts'

interface People {
  submittedBy?: string
  approvedBy?: string
}

/** The voucher of an expense, written for whoever prints it. */
export const expensePaper = (expense: FinanceExpense, company: FinanceCompany, people: People) =>
  tableQuery({
    key: ['fiscora-expense-paper', expense.id],
    tables: ['ledgra_expenses', 'ledgra_companies', 'ledgra_contacts'],
    read: async (signal) => {
      const contact = expense.contact_id
        ? dataOf(
            await supabase
              .from('ledgra_contacts')
              .select('name, email, billing_address')
              .eq('id', expense.contact_id)
              .abortSignal(signal)
              .maybeSingle(),
          )
        : null
      const logo = await inlineLogo(company.logo_url)
      return writeTradePaper(
        buildExpenseReceipt({
          company,
          contact,
          expense,
          language: navigator.language,
          ...people,
          ...(logo && { logo }),
          today: localToday(),
        }),
      )
    },
  })
