import { useMemo } from 'react'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { buildCapTable, type FullyDilutedCapTable } from '#lib/equity/fullyDiluted.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { type OptionGrant, useGrants } from '../records/grants.ts'
import { type SafeInstrument, useSafes } from '../records/safes.ts'
import { type ShareClass, useShareClasses } from '../records/shareClasses.ts'
import { type Shareholder, useShareholders } from '../records/shareholders.ts'
import { useWarrants, type Warrant } from '../records/warrants.ts'

/** The company's capital as it stands, with the records that it was worked out from. */
export interface Capital {
  table: FullyDilutedCapTable
  shareholders: Shareholder[]
  shareClasses: ShareClass[]
  grants: OptionGrant[]
  warrants: Warrant[]
  safes: SafeInstrument[]
}

/** What is counted: issued shares, every right to shares as well, or SAFEs and notes on top. */
export type Basis = 'issued' | 'diluted' | 'converted'

export interface CapTableViewProps {
  capital: QueryState<Capital>
  basis: Basis
  onBasisChange: (basis: Basis) => void
  /** Opens a row of the table, by its id. */
  onOpen: (rowId: string) => void
}

const noRights = { grants: [], warrants: [], safes: [] }

/** One state for several lists: there is data once all are read, and a failure of any is a failure. */
const joined = <Data>(data: Data | undefined, lists: { query: QueryState<unknown> }[]) => ({
  data,
  error: lists.find(({ query }) => query.error)?.query.error ?? null,
  refetch: () => Promise.all(lists.map(({ query }) => query.refetch())),
})

/**
 * Who owns the company. An investor's level sees shares but no options, warrants or SAFEs, so for
 * them the table holds the issued shares alone, which is complete.
 */
export function useCapTable(asConverted = false): QueryState<Capital> {
  const { company, companyId, restriction } = useEquity()
  const holders = useShareholders(companyId)
  const classes = useShareClasses(companyId)
  const grantList = useGrants(companyId)
  const warrantList = useWarrants(companyId)
  const safeList = useSafes(companyId)
  const lists = [holders, classes, grantList, warrantList, safeList]

  const seesRights = restriction !== 'investor'
  const isRead = lists.every(({ query }) => query.data)
  const { shareholders } = holders
  const { shareClasses } = classes
  const { grants } = grantList
  const { warrants } = warrantList
  const { safes } = safeList
  const optionPoolAuthorized = company.option_pool_authorized

  const capital = useMemo((): Capital | undefined => {
    if (!isRead) return undefined
    const rights = seesRights ? { grants, warrants, safes } : noRights
    const table = buildCapTable({
      shareholders,
      shareClasses: seesRights
        ? shareClasses
        : shareClasses.filter(({ class_type: type }) => type !== 'option_pool'),
      grants: rights.grants,
      warrants: rights.warrants,
      convertibles: rights.safes,
      asConverted,
      optionPoolAuthorized: seesRights ? optionPoolAuthorized : 0,
    })
    return { table, shareholders, shareClasses, ...rights }
  }, [
    isRead,
    seesRights,
    shareholders,
    shareClasses,
    grants,
    warrants,
    safes,
    asConverted,
    optionPoolAuthorized,
  ])
  return joined(capital, lists)
}
