import { useQuery } from '@tanstack/react-query'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { buildCapTable, type FullyDilutedCapTable } from '#lib/equity/fullyDiluted.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { CompanyAccess } from '../frame/settings/useCompanyAccess.ts'
import type { EquityCompany } from '../records/companies.ts'
import { type OptionGrant, useGrants } from '../records/grants.ts'
import { type SafeInstrument, useSafes } from '../records/safes.ts'
import { type ShareClass, useShareClasses } from '../records/shareClasses.ts'
import { type Shareholder, useShareholders } from '../records/shareholders.ts'
import { type EquityTransaction, roundEntries } from '../records/transactions.ts'
import { useWarrants, type Warrant } from '../records/warrants.ts'
import { joinQueries } from './joinQueries.ts'

/** The company's capital as it stands, with the records that it was worked out from. */
export interface Capital {
  table: FullyDilutedCapTable
  shareholders: Shareholder[]
  shareClasses: ShareClass[]
  grants: OptionGrant[]
  warrants: Warrant[]
  safes: SafeInstrument[]
  roundEntries: EquityTransaction[]
  /** Rights to shares are left out, since this person may not see them all. */
  issuedOnly: boolean
}

export const hasNoHolders = ({ table }: Capital): boolean =>
  table.groups.every(({ key }) => key === 'pool')

const capitalOf = rememberLast(
  (
    shareholders: Shareholder[],
    shareClasses: ShareClass[],
    grants: OptionGrant[],
    warrants: Warrant[],
    safes: SafeInstrument[],
    roundEntries: EquityTransaction[],
    optionPoolAuthorized: number,
    today: Day,
    asConverted: boolean,
  ): Capital => ({
    table: buildCapTable({
      shareholders,
      shareClasses,
      grants,
      warrants,
      convertibles: safes,
      optionPoolAuthorized,
      today,
      asConverted,
    }),
    shareholders,
    shareClasses,
    grants,
    warrants,
    safes,
    roundEntries,
    issuedOnly: false,
  }),
)

const issuedCapitalOf = rememberLast(
  (shareholders: Shareholder[], shareClasses: ShareClass[], today: Day): Capital => {
    // Issued shares are counted as they are, and not as what they could convert into.
    const issuable = shareClasses
      .filter(({ class_type: type }) => type !== 'option_pool')
      .map((shareClass) => ({ ...shareClass, conversion_price: null }))
    return {
      ...capitalOf(shareholders, issuable, [], [], [], [], 0, today, false),
      issuedOnly: true,
    }
  },
)

interface CapitalOwner {
  company: Pick<EquityCompany, 'id' | 'option_pool_authorized'> | undefined
  restriction: CompanyAccess['restriction']
}

/** Who owns a company. There is data once every list is read, and a failure of any is a failure. */
export function useCapital(
  { company, restriction }: CapitalOwner,
  asConverted = false,
): QueryState<Capital> {
  const companyId = company?.id
  const { data: lists, ...state } = joinQueries([
    useShareholders(companyId).query,
    useShareClasses(companyId).query,
    useGrants(companyId).query,
    useWarrants(companyId).query,
    useSafes(companyId).query,
    useQuery({ ...roundEntries(companyId ?? ''), enabled: Boolean(companyId) }),
  ])
  if (!lists || !company) return { ...state, data: undefined }
  // Investors are shown shares, but no one's options, warrants or SAFEs: a part of these would
  // make a fully diluted table that is wrong.
  const [shareholders, shareClasses] = lists
  const today = localToday()
  const data =
    restriction === 'investor'
      ? issuedCapitalOf(shareholders, shareClasses, today)
      : capitalOf(...lists, company.option_pool_authorized, today, asConverted)
  return { ...state, data }
}

/** Who owns the company that is open. */
export const useCapTable = (asConverted = false): QueryState<Capital> =>
  useCapital(useEquity(), asConverted)
