import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient } from '#core/data/queries.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { beyondAuthorized } from '#lib/equity/shareClasses.ts'
import { sum } from '#lib/number.ts'
import { writeNumber } from '#lib/numericText.ts'
import { shareClassRecords } from './shareClasses.ts'

/** Written as in the form that the question belongs to. */
const Count = ({ of: shares }: { of: number }) => writeNumber(String(shares), useNotation().locale)

/** Shares that a class gains. */
export interface AddedShares {
  classId: string | null | undefined
  shares: number
  /** They exist already, in another class. */
  isMoved?: boolean
}

/**
 * Asks before a company or one of its classes has more shares than are authorized. A no is an error, so
 * that the form keeps what was typed. Where no number is on record, nobody is asked.
 */
export async function askAboutAuthorized(
  companyId: string,
  added: readonly AddedShares[],
  issuedNow: () => Promise<number>,
): Promise<void> {
  if (!added.some(({ shares }) => shares > 0)) return
  const companies = supabase.from('sharewick_companies').select('name, authorized_shares')
  const [shareClasses, answer, issued] = await Promise.all([
    queryClient.fetchQuery({ ...shareClassRecords.list(companyId), staleTime: 0 }),
    companies.eq('id', companyId).single(),
    issuedNow(),
  ])
  const company = dataOf(answer)
  const isNew = sum(added.map(({ shares, isMoved }) => (isMoved ? 0 : shares)))
  const limits = [
    ...(company && isNew > 0
      ? [{ row: { ...company, issued_shares: issued }, shares: isNew }]
      : []),
    ...shareClasses.map((row) => ({
      row,
      shares: sum(added.map(({ classId, shares }) => (classId === row.id ? shares : 0))),
    })),
  ]
  for (const { row, shares } of limits) {
    const beyond = shares > 0 && beyondAuthorized(shares, [row])
    if (!beyond) continue
    const agreed = await confirm({
      title: 'Issue more shares than are authorized?',
      description: (
        <>
          {beyond.name} may issue <Count of={beyond.left} /> more, and this takes{' '}
          <Count of={shares} />. The shares above that are valid only once the authorized number is
          raised.
        </>
      ),
      confirmLabel: 'Issue anyway',
    })
    if (!agreed) {
      throw new Error('Nothing was saved. Raise the authorized shares first, or issue fewer.')
    }
    return
  }
}
