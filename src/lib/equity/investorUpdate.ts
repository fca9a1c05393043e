/** The figures of an investor update, and what of a shared one its readers get. */
import { type Day, localToday } from '#lib/day.ts'
import type { Notes } from '#lib/notes/blocks.ts'
import { readRoundType } from '#lib/notes/tagLines.ts'
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import { isObject, readFilled, readList, readObject, readText } from '#lib/read.ts'
import { isOutstanding } from './conversion.ts'
import { buildCapTable, type CapTableRecords, groupLabelOf } from './fullyDiluted.ts'
import type { FundingRound, Numeric, SafeInstrument } from './records.ts'

interface UpdateHolder {
  name: string
  /** Of the fully diluted shares. */
  pct: number
  shares: number
  isPool: boolean
  type: string
}

/** A part of the ownership pie: all founders, all investors, the free pool. */
export interface OwnershipPart {
  name: string
  shares: number
  pct: number
}

export interface InvestorUpdateModel {
  fullyDilutedShares: number
  issuedShares: number
  capitalRaised: number
  convertibleMoney: number
  pricedRaised: number
  valuation?: { value: number; kind: 'post_money' | 'convertible_cap' }
  lastRound?: { name: string; date: Day | null; raised: number; postMoney: number }
  ownership: OwnershipPart[]
  allHolders: UpdateHolder[]
  outstandingConvertibles: { count: number; total: number }
}

type UpdateRound = Pick<
  FundingRound,
  'id' | 'name' | 'status' | 'round_date' | 'raised_amount' | 'post_money_valuation'
> & { notes?: Notes }

/** The pool stands last, whatever its size. */
function ownershipOf(holders: readonly UpdateHolder[]): OwnershipPart[] {
  const groups = Map.groupBy(holders, (holder) =>
    groupLabelOf(holder.isPool ? { type: 'pool' } : holder),
  )
  return [...groups]
    .map(([name, own]) => ({
      name,
      shares: sum(own.map(({ shares }) => shares)),
      pct: sum(own.map(({ pct }) => pct)),
      isPool: own.some(({ isPool }) => isPool),
    }))
    .sort((a, b) => Number(a.isPool) - Number(b.isPool) || b.shares - a.shares)
    .map(({ name, shares, pct }) => ({ name, shares, pct }))
}

const largestFirst = (holders: UpdateHolder[]) => holders.sort((a, b) => b.pct - a.pct)

const dateOf = (round: UpdateRound) => round.round_date ?? ''

/** The closed rounds, earliest first. */
export const closedRounds = <Round extends UpdateRound>(rounds: readonly Round[]): Round[] =>
  rounds
    .filter(({ status }) => status === 'closed')
    .sort((a, b) => (dateOf(a) < dateOf(b) ? -1 : dateOf(a) > dateOf(b) ? 1 : 0))

const summaryOf = (round: UpdateRound | undefined) =>
  round && {
    name: round.name,
    date: round.round_date ?? null,
    raised: toNumber(round.raised_amount),
    postMoney: toNumber(round.post_money_valuation),
  }

interface UpdateRecords extends Omit<CapTableRecords, 'convertibles' | 'asConverted' | 'today'> {
  safes: readonly SafeInstrument[]
  rounds: readonly UpdateRound[]
  /** The money of all priced rounds. */
  totalRaisedPriced: number
  /** The round after which later ones are left out; "latest" or none for all. */
  pinnedRoundId?: string
  today?: Day
}

/** The figures of an update from the company's own records. */
export function buildInvestorUpdateModel({
  safes,
  rounds,
  totalRaisedPriced,
  pinnedRoundId,
  today = localToday(),
  ...records
}: UpdateRecords): InvestorUpdateModel {
  const table = buildCapTable({ ...records, today, convertibles: safes, asConverted: true })
  const allHolders = largestFirst(
    table.groups.flatMap(({ key, rows }) =>
      rows.map((row) => ({
        name: row.name,
        pct: row.fullyDilutedPct,
        shares: row.totalSecurities,
        isPool: key === 'pool',
        type: key === 'pool' ? 'pool' : row.type,
      })),
    ),
  )

  const closed = closedRounds(rounds)
  const pinned = closed.findIndex(({ id }) => id === pinnedRoundId)
  const inView = pinned < 0 ? closed : closed.slice(0, pinned + 1)
  const pricedRaised =
    pinned < 0
      ? totalRaisedPriced
      : sum(
          inView
            .filter(({ notes }) => readRoundType(notes) === 'priced')
            .map((round) => toNumber(round.raised_amount)),
        )

  // Amounts in another currency can't be added to the company's own.
  const own = safes.filter((safe) => !safe.archived_at && !safe.currency)
  const outstanding = own.filter(isOutstanding)
  const moneyOf = (some: readonly SafeInstrument[]) =>
    sum(some.map((safe) => toNumber(safe.investment_amount)))
  const convertibleMoney = moneyOf(
    own.filter(({ status }) => status === 'outstanding' || status === 'converted'),
  )
  return {
    fullyDilutedShares: table.fullyDilutedShares,
    issuedShares: table.issuedShares,
    capitalRaised: pricedRaised + convertibleMoney,
    convertibleMoney,
    pricedRaised,
    valuation: valuationOf(inView, outstanding),
    lastRound: summaryOf(inView.at(-1)),
    ownership: ownershipOf(allHolders),
    allHolders,
    outstandingConvertibles: { count: outstanding.length, total: moneyOf(outstanding) },
  }
}

/** What the latest priced round said; before any, the highest cap that investors agreed to. */
function valuationOf(
  rounds: readonly UpdateRound[],
  outstanding: readonly SafeInstrument[],
): InvestorUpdateModel['valuation'] {
  const postMoney = rounds
    .map((round) => toNumber(round.post_money_valuation))
    .findLast((value) => value > 0)
  if (postMoney) return { value: postMoney, kind: 'post_money' }
  const cap = Math.max(0, ...outstanding.map((safe) => toNumber(safe.valuation_cap)))
  return cap > 0 ? { value: cap, kind: 'convertible_cap' } : undefined
}

interface BasicRecords {
  shareholders: readonly { name: string; shares: Numeric; type?: string | null }[]
  rounds: readonly UpdateRound[]
  grants: readonly { status?: string | null; shares_granted: Numeric; shares_exercised?: Numeric }[]
}

/** The figures that a shared copy gives without a model of its own. */
export function buildBasicInvestorUpdateModel({
  shareholders,
  rounds,
  grants,
}: BasicRecords): InvestorUpdateModel {
  const issuedShares = sum(shareholders.map(({ shares }) => toNumber(shares)))
  const options = grants
    .filter(({ status }) => !/^(cancell?ed|expired)$/i.test(status ?? ''))
    .map((grant) => toNumber(grant.shares_granted) - toNumber(grant.shares_exercised))
  const closed = closedRounds(rounds)
  const lastRound = summaryOf(closed.at(-1))
  const raised = sum(closed.map((round) => toNumber(round.raised_amount)))
  const allHolders = largestFirst(
    shareholders
      .map(({ name, shares, type }) => ({
        name,
        pct: percentOfWhole(toNumber(shares), issuedShares),
        shares: toNumber(shares),
        isPool: false,
        type: type || 'investor',
      }))
      .filter(({ shares }) => shares > 0),
  )
  return {
    fullyDilutedShares: issuedShares + sum(options.map((shares) => Math.max(0, shares))),
    issuedShares,
    capitalRaised: raised,
    convertibleMoney: 0,
    pricedRaised: raised,
    valuation:
      lastRound && lastRound.postMoney > 0
        ? { value: lastRound.postMoney, kind: 'post_money' }
        : undefined,
    lastRound,
    ownership: ownershipOf(allHolders),
    allHolders,
    outstandingConvertibles: { count: 0, total: 0 },
  }
}

/** What a company writes around the figures of an update. */
export interface UpdateTexts {
  companyName: string
  periodLabel: string
  asOfDate: Day
  preparedBy?: string
  highlights?: string
  lowlights?: string
  asks?: string
  logoDataUrl?: string
  footerContact?: string
  currencySymbol?: string
  /** How the company writes figures and days; what was shared long ago doesn't say. */
  locale?: string
  dateFormat?: string
}

/** An update as its readers see it: nobody's name beside the company's own words. */
export interface PublishedUpdate extends UpdateTexts {
  currencySymbol: string
  model: Omit<InvestorUpdateModel, 'allHolders'>
}

/** The stored copy as far as its readers need it. */
export interface StoredUpdate {
  period_label: string
  as_of_date: Day
  prepared_by: string | null
  highlights: string | null
  lowlights: string | null
  asks: string | null
  logo_data_url: string | null
  footer_contact: string | null
  currency_symbol: string
  snapshot: unknown
}

/**
 * What a link answers. The stored copy names every holder and open round, so nothing of it is passed
 * on but what is listed here, and ownership is added up by group once more.
 */
export function publishedUpdate(stored: StoredUpdate): PublishedUpdate {
  const snapshot = readObject(stored.snapshot)
  return {
    companyName: readText(snapshot.companyName, ''),
    periodLabel: stored.period_label,
    asOfDate: stored.as_of_date,
    preparedBy: readFilled(stored.prepared_by),
    highlights: readFilled(stored.highlights),
    lowlights: readFilled(stored.lowlights),
    asks: readFilled(stored.asks),
    logoDataUrl: readFilled(stored.logo_data_url),
    footerContact: readFilled(stored.footer_contact),
    currencySymbol: stored.currency_symbol,
    locale: readFilled(snapshot.locale),
    dateFormat: readFilled(snapshot.dateFormat),
    model: isObject(snapshot.model)
      ? readModel(snapshot.model)
      : withoutHolders(buildBasicInvestorUpdateModel(readRecords(snapshot))),
  }
}

const withoutHolders = ({ allHolders: _, ...figures }: InvestorUpdateModel) => figures

function readRecords(snapshot: Record<string, unknown>): BasicRecords {
  const rows = <Row>(value: unknown) => readList(value).filter(isObject) as unknown as Row[]
  return {
    shareholders: rows(snapshot.shareholders),
    rounds: rows(snapshot.rounds),
    grants: rows(snapshot.grants),
  }
}

function readModel(model: Record<string, unknown>): PublishedUpdate['model'] {
  const { valuation, lastRound } = model
  const convertibles = readObject(model.outstandingConvertibles)
  const holders = readList(model.allHolders).map((stored) => {
    const holder = readObject(stored)
    return {
      name: '',
      pct: toNumber(holder.pct),
      shares: toNumber(holder.shares),
      isPool: holder.isPool === true,
      type: readText(holder.type, 'investor'),
    }
  })
  return {
    fullyDilutedShares: toNumber(model.fullyDilutedShares),
    issuedShares: toNumber(model.issuedShares),
    capitalRaised: toNumber(model.capitalRaised),
    convertibleMoney: toNumber(model.convertibleMoney),
    pricedRaised: toNumber(model.pricedRaised),
    valuation: isObject(valuation)
      ? {
          value: toNumber(valuation.value),
          kind: valuation.kind === 'convertible_cap' ? 'convertible_cap' : 'post_money',
        }
      : undefined,
    lastRound: isObject(lastRound)
      ? {
          name: readText(lastRound.name, ''),
          date: readFilled(lastRound.date) ?? null,
          raised: toNumber(lastRound.raised),
          postMoney: toNumber(lastRound.postMoney),
        }
      : undefined,
    ownership: ownershipOf(holders),
    outstandingConvertibles: {
      count: toNumber(convertibles.count),
      total: toNumber(convertibles.total),
    },
  }
}
