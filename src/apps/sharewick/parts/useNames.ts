import { useMemo } from 'react'
import { movementOf } from '#lib/equity/reversals.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useRounds } from '../records/rounds.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { useShareholders } from '../records/shareholders.ts'
import type { EquityTransaction } from '../records/transactions.ts'

/** What the ids in transactions and audit entries stand for, archived records included. */
export function useNames() {
  const { companyId } = useEquity()
  const { shareholders, query } = useShareholders(companyId)
  const holdersAreKnown = query.data !== undefined
  const { shareClasses } = useShareClasses(companyId)
  const { rounds } = useRounds(companyId)
  return useMemo(() => {
    const names = new Map(
      [...shareholders, ...shareClasses, ...rounds].map(({ id, name }) => [id, name]),
    )
    const nameOf = (id: string | null | undefined) => names.get(id ?? '')
    /** "Maya Chen → Tom Weber"; the company stands for an empty side. */
    const partiesOf = (transaction: EquityTransaction): string => {
      const { from, to } = movementOf(transaction)
      const holder = (id: string) => nameOf(id) ?? (holdersAreKnown ? 'A former holder' : '…')
      if (!from) return to ? holder(to) : '—'
      return `${holder(from)} → ${to ? holder(to) : 'the company'}`
    }
    return { names, nameOf, partiesOf }
  }, [shareholders, holdersAreKnown, shareClasses, rounds])
}
