import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import { companiesOf, type FinanceCompany } from '../frame/companies.ts'
import type { DemoEntry } from './demoBooks.ts'
import type { planCompany } from './planCompany.ts'

interface SetUp {
  /** Made once for each company: a second try after a lost answer sets up no second one. */
  id: string
  workspaceId: string
  userId: string
  plan: ReturnType<typeof planCompany>
  entries?: readonly DemoEntry[]
}

/** Sets up a company with all that it begins with, or nothing of it. */
export const setUpCompany = ({ id, workspaceId, userId, plan, entries = [] }: SetUp) =>
  write<FinanceCompany>({
    run: async () => {
      const json = (value: unknown) => value as Json
      const company = (await callDatabase('ledgra_set_up_company', {
        p_company: json({ id, workspace_id: workspaceId, ...plan.company }),
        p_accounts: json(plan.accounts),
        p_tax_rates: json(plan.taxRates),
        p_modules: json(plan.modules),
        p_entries: json(entries),
      })) as FinanceCompany
      // In the list before it is opened, or the app would fall back to another one for a moment.
      queryClient.setQueryData(companiesOf(userId).queryKey, (list) => [
        ...(list ?? []).filter((each) => each.id !== company.id),
        company,
      ])
      return company
    },
    changes: [
      'ledgra_companies',
      'ledgra_accounts',
      'ledgra_tax_rates',
      'ledgra_number_sequences',
      'ledgra_module_prefs',
      'ledgra_journal_entries',
      'ledgra_audit_log',
    ],
    failure: false,
  })
