import { type Day, dayOf, daysBetween, localToday, readDay } from '#lib/day.ts'
import { poolSize } from '#lib/equity/fullyDiluted.ts'
import type { Numeric } from '#lib/equity/records.ts'
import { grantBudgetUnits } from '#lib/grants/budgetUnits.ts'
import { isOutstanding } from '#lib/grants/grant.ts'
import { isConvertibleRound } from '#lib/notes/tagLines.ts'
import { sum, toNumber } from '#lib/number.ts'
import type { EquityCompany } from '../../records/companies.ts'
import type { OptionGrant } from '../../records/grants.ts'
import type { FundingRound } from '../../records/rounds.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import type { Shareholder } from '../../records/shareholders.ts'

export type PortfolioCompany = Pick<
  EquityCompany,
  'id' | 'name' | 'jurisdiction' | 'incorporation_date' | 'option_pool_authorized'
> & { logo_url: string | null }

/** The records of all companies, with the columns that the figures need. */
export interface PortfolioRows {
  shareholders: Pick<Shareholder, 'id' | 'company_id' | 'shares' | 'archived_at'>[]
  rounds: Pick<
    FundingRound,
    | 'id'
    | 'company_id'
    | 'name'
    | 'status'
    | 'round_date'
    | 'raised_amount'
    | 'post_money_valuation'
    | 'notes'
    | 'archived_at'
  >[]
  grants: (Pick<
    OptionGrant,
    'id' | 'company_id' | 'shares_granted' | 'shares_exercised' | 'status' | 'archived_at'
  > &
    Partial<OptionGrant>)[]
  shareClasses: Pick<
    ShareClass,
    'id' | 'company_id' | 'class_type' | 'authorized_shares' | 'archived_at'
  >[]
}

export interface PortfolioCompanyStats {
  companyId: string
  shareholderCount: number
  /** In priced rounds; SAFEs and notes are not counted. */
  totalRaised: number
  latestValuation?: number
  latestValuationDate?: Day
  closedRoundCount: number
  openRoundNames: string[]
  lastRoundDate?: Day
  lastRoundName?: string
  grantCount: number
  grantedShares: number
  poolAuthorized: number
  /** 1 is the whole pool. */
  poolUsedPct?: number
  raisedToValuation?: number
  closedRoundBadges: string[]
}

export type PortfolioStats = ReadonlyMap<string, PortfolioCompanyStats>

export function computePortfolioCompanyStats(
  companyId: string,
  rows: PortfolioRows,
  /** The size of the pool where no share class stands for it. */
  optionPoolAuthorized?: Numeric,
): PortfolioCompanyStats {
  const own = <Row extends { company_id: string }>(list: Row[]) =>
    list.filter((row) => row.company_id === companyId)
  const isKept = ({ archived_at }: { archived_at: string | null }) => !archived_at

  const rounds = own(rows.rounds).filter(isKept)
  const closed = rounds
    .filter(({ status }) => status === 'closed')
    .sort((a, b) => (a.round_date ?? '').localeCompare(b.round_date ?? ''))
  const priced = closed.filter(({ notes }) => !isConvertibleRound(notes))
  const valued = priced.findLast((round) => toNumber(round.post_money_valuation) > 0)
  const totalRaised = sum(priced.map((round) => toNumber(round.raised_amount)))
  const latestValuation = valued && toNumber(valued.post_money_valuation)
  const last = closed.at(-1)

  const grants = own(rows.grants)
  const grantedShares = sum(grants.map((grant) => grantBudgetUnits(grant, localToday())))
  const poolAuthorized = poolSize(
    own(rows.shareClasses).map((shareClass) => ({ name: '', issued_shares: 0, ...shareClass })),
    optionPoolAuthorized,
  )
  return {
    companyId,
    shareholderCount: own(rows.shareholders).filter(isKept).length,
    totalRaised,
    latestValuation,
    latestValuationDate: valued?.round_date ?? undefined,
    closedRoundCount: closed.length,
    openRoundNames: rounds.filter(({ status }) => status === 'open').map(({ name }) => name),
    lastRoundDate: last?.round_date ?? undefined,
    lastRoundName: last?.name,
    grantCount: grants.filter(isOutstanding).length,
    grantedShares,
    poolAuthorized,
    poolUsedPct: poolAuthorized > 0 ? grantedShares / poolAuthorized : undefined,
    raisedToValuation:
      latestValuation && totalRaised > 0 ? latestValuation / totalRaised : undefined,
    closedRoundBadges: closed.slice(-3).map(({ name }) => name),
  }
}

export interface Amount {
  currency: string
  amount: number
}

export interface PortfolioSummary {
  /** One amount per currency, that of most companies first. */
  totalRaised: Amount[]
  combinedValuation: Amount[]
  companiesWithValuation: number
  openRoundCount: number
  raisingCompanyNames: string[]
  jurisdictions: string[]
}

export function summarizePortfolio(
  companies: readonly PortfolioCompany[],
  stats: PortfolioStats,
  currencyOf: (companyId: string) => string,
): PortfolioSummary {
  const known = companies.flatMap(({ id, name }) => {
    const own = stats.get(id)
    return own ? [{ ...own, name, currency: currencyOf(id) }] : []
  })
  const byCurrency = [...Map.groupBy(known, ({ currency }) => currency)].sort(
    ([, a], [, b]) => b.length - a.length,
  )
  const perCurrency = (figure: (own: PortfolioCompanyStats) => number): Amount[] =>
    byCurrency
      .map(([currency, own]) => ({ currency, amount: sum(own.map(figure)) }))
      .filter(({ amount }) => amount > 0)
  return {
    totalRaised: perCurrency((own) => own.totalRaised),
    combinedValuation: perCurrency((own) => own.latestValuation ?? 0),
    companiesWithValuation: known.filter((own) => own.latestValuation !== undefined).length,
    openRoundCount: sum(known.map((own) => own.openRoundNames.length)),
    raisingCompanyNames: known
      .filter((own) => own.openRoundNames.length > 0)
      .map(({ name }) => name),
    jurisdictions: [
      ...new Set(companies.flatMap(({ jurisdiction }) => (jurisdiction ? [jurisdiction] : []))),
    ],
  }
}

/** How long ago a day was, in short: "12d ago", "3mo ago". */
export function formatSinceDate(date: string | null | undefined, now = new Date()): string {
  if (!date) return ''
  const isDay = date.length === 10
  if (isDay && !readDay(date)) return ''
  const days = isDay
    ? daysBetween(date, dayOf(now))
    : Math.floor((now.getTime() - Date.parse(date)) / 86_400_000)
  if (Number.isNaN(days)) return ''
  if (days < 0) return 'upcoming'
  if (days === 0) return 'today'
  if (days < 30) return `${days}d ago`
  return days < 365 ? `${Math.floor(days / 30)}mo ago` : `${Math.floor(days / 365)}y ago`
}
