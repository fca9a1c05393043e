import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient } from '#core/data/queries.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { localToday } from '#lib/day.ts'
import { poolSize } from '#lib/equity/fullyDiluted.ts'
import { grantBudgetUnits } from '#lib/grants/budgetUnits.ts'
import { sum } from '#lib/number.ts'
import { writeNumber } from '#lib/numericText.ts'
import { shareClassRecords } from './shareClasses.ts'

/** Written as in the form that the question belongs to. */
const Count = ({ of: shares }: { of: number }) => writeNumber(String(shares), useNotation().locale)

/**
 * Asks before grants take more from the pool than it holds. A no is an error, so that the form keeps
 * what was typed. A company that has set no pool aside is not asked.
 */
export async function askAboutPool(
  companyId: string,
  added: number,
  held: readonly Parameters<typeof grantBudgetUnits>[0][],
): Promise<void> {
  if (added <= 0) return
  const companies = supabase.from('sharewick_companies').select('option_pool_authorized')
  const [shareClasses, company] = await Promise.all([
    queryClient.fetchQuery({ ...shareClassRecords.list(companyId), staleTime: 0 }),
    companies.eq('id', companyId).single(),
  ])
  const pool = poolSize(shareClasses, dataOf(company)?.option_pool_authorized)
  const left = Math.max(0, pool - sum(held.map((grant) => grantBudgetUnits(grant, localToday()))))
  if (pool === 0 || added <= left) return
  const agreed = await confirm({
    title: 'Grant more than the pool holds?',
    description: (
      <>
        The option pool has <Count of={left} /> shares left, and this takes <Count of={added} />.
        The other <Count of={added - left} /> come on top: the fully diluted shares grow, and
        everyone’s part of the company shrinks.
      </>
    ),
    confirmLabel: 'Grant anyway',
  })
  if (!agreed) {
    throw new Error('Nothing was saved. Grant fewer shares, or make the option pool larger first.')
  }
}
