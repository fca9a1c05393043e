import { type Day, localToday } from '#lib/day.ts'
import type { Cell } from '#lib/tables/cells.ts'
import { textOf } from '#lib/tables/cells.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import { readCellDay } from '#lib/tables/dayText.ts'
import { readNumber } from '#lib/tables/numberText.ts'
import type { RowProblem } from '#lib/tables/records.ts'
import type { StakeholderType } from '../stakeholderTypes.ts'
import { isTotalLine, refusedAmount, refusedCount } from '../tableLimits.ts'
import { detectCapTableProvider, type Provider, type ProviderDetection } from './detectProvider.ts'
import { findSheetRows, type ProviderSheets, pickField } from './providerFile.ts'

export type ClassType = 'preferred' | 'option_pool' | 'common'
export type GrantType = 'rsu' | 'rsa' | 'sar' | 'nso' | 'iso'

export interface ProviderShareClass {
  name: string
  class_type: ClassType
  authorized_shares: number
  issued_shares: number
  price_per_share: number
  liquidation_preference: number
  seniority: number
}

export interface ProviderShareholder {
  name: string
  email: string | null
  type: StakeholderType
  shares: number
  invested_amount: number
  share_class_name: string | null
}

export interface ProviderRound {
  name: string
  round_date: Day | null
  raised_amount: number
  pre_money_valuation: number
  post_money_valuation: number
  price_per_share: number
  shares_issued: number
  lead_investor: string | null
}

export interface ProviderGrant {
  recipient_name: string
  recipient_email: string | null
  grant_date: Day
  shares_granted: number
  shares_vested: number
  shares_exercised: number
  strike_price: number
  current_fmv: number
  vesting_period_months: number
  cliff_months: number
  grant_type: GrantType
}

export interface ProviderEntities {
  shareClasses: ProviderShareClass
  shareholders: ProviderShareholder
  rounds: ProviderRound
  grants: ProviderGrant
}

export type EntityKind = keyof ProviderEntities

/** A record of the file. Values that it doesn't hold were assumed, and people may correct them. */
export type Imported<Entity> = Entity & { row: number; assumed: string[] }

export type ProviderPayload = {
  [kind in EntityKind]: Imported<ProviderEntities[kind]>[]
} & {
  provider: Provider
  warnings: string[]
  /** Rows that are left out since something in them can't be read. */
  problems: (RowProblem & { kind: EntityKind })[]
}

// ---------------------------------------------------------------- what a cell means

export function classTypeOf(name: string): ClassType {
  const text = name.toLowerCase()
  // "Series A" and "Seed" are sold to investors, who are paid before the common holders.
  if (/pr[eé]f|vorzug|優先|\bseries\b|^seed\b/.test(text)) return 'preferred'
  return /option|pool|新株予約権/.test(text) ? 'option_pool' : 'common'
}

export function guessHolderType(text: string): StakeholderType {
  const signs: [string, StakeholderType][] = [
    ['found', 'founder'],
    ['employee', 'employee'],
    ['advis', 'advisor'],
    ['angel', 'angel'],
    ['vc', 'vc'],
    ['fund', 'vc'],
  ]
  return signs.find(([sign]) => text.toLowerCase().includes(sign))?.[1] ?? 'entity'
}

export const guessGrantType = (text: string): GrantType =>
  (['rsu', 'rsa', 'sar', 'nso'] as const).find((type) => text.toLowerCase().includes(type)) ?? 'iso'

// ---------------------------------------------------------------- where the providers keep it

type Value = string | number | null

interface FieldMap {
  /** The headers under which it may stand, the first filled one holds. */
  headers: string[]
  read: (cell: Cell, how: Conventions) => Value | undefined
  unreadable?: string
  /** What the company's tables would refuse. */
  refused?: (value: number) => string | undefined
  /** Where the file has no value, and whether that is a guess to be shown as one. */
  otherwise: Value | (() => Value)
  isGuess?: boolean
}

const text = (...headers: string[]): FieldMap => ({
  headers,
  read: (cell) => textOf(cell) || null,
  otherwise: null,
})
const day = (...headers: string[]): FieldMap => ({
  headers,
  read: (cell, { dayOrder }) => readCellDay(cell, dayOrder),
  unreadable: 'Not a date',
  otherwise: null,
})
const amount = (...headers: string[]): FieldMap => ({
  headers,
  read: (cell, { decimal }) => readNumber(cell, decimal),
  unreadable: 'Not a number',
  refused: refusedAmount,
  otherwise: 0,
})
/** A multiple: "1x" is 1. */
const times = (...headers: string[]): FieldMap => ({
  ...amount(...headers),
  read: (cell, { decimal }) =>
    readNumber(typeof cell === 'object' ? cell : cell.replace(/\s*[x×]\s*$/i, ''), decimal),
})
const count = (...headers: string[]): FieldMap => ({ ...amount(...headers), refused: refusedCount })
const kind = (guess: (label: string) => string, ...headers: string[]): FieldMap => ({
  headers,
  read: (cell) => (textOf(cell) ? guess(textOf(cell)) : null),
  otherwise: () => guess(''),
  isGuess: true,
})
const assume = (value: FieldMap['otherwise'], field: FieldMap): FieldMap => ({
  ...field,
  otherwise: value,
  isGuess: true,
})

interface EntityMap {
  /** Words in the sheet's name, the likelier one first. */
  sheets: string[]
  fields: Record<string, FieldMap>
}

type ProviderMap = Partial<Record<EntityKind, EntityMap>> & { nothingFound: string }

const carta: ProviderMap = {
  nothingFound: 'No stakeholders or grants detected in Carta export.',
  shareClasses: {
    sheets: ['class'],
    fields: {
      name: text('Class Name', 'Security Class', 'Name'),
      authorized_shares: count('Authorized Shares', 'Authorized'),
      issued_shares: count('Issued Shares', 'Issued'),
      price_per_share: amount('Price Per Share', 'Issue Price'),
      liquidation_preference: assume(1, times('Liquidation Preference', 'Liq Pref')),
      seniority: count('Seniority'),
    },
  },
  shareholders: {
    sheets: ['stakeholder'],
    fields: {
      name: text('Stakeholder Name', 'Name', 'Holder Name'),
      email: text('Email', 'Email Address'),
      type: kind(guessHolderType, 'Stakeholder Type', 'Type', 'Relationship'),
      shares: count('Total Shares', 'Shares', 'Outstanding Shares'),
      invested_amount: amount('Total Invested', 'Investment Amount', 'Cash Paid'),
      share_class_name: text('Security Class', 'Class'),
    },
  },
  rounds: {
    sheets: ['financing'],
    fields: {
      name: text('Round Name', 'Financing Name', 'Name'),
      round_date: day('Close Date', 'Date', 'Issue Date'),
      raised_amount: amount('Amount Raised', 'Raised', 'Capital Raised'),
      pre_money_valuation: amount('Pre-money Valuation', 'Pre-Money', 'Pre Money'),
      price_per_share: amount('Price Per Share', 'PPS'),
      shares_issued: count('Shares Issued'),
      lead_investor: text('Lead Investor', 'Lead'),
    },
  },
  grants: {
    sheets: ['option', 'grant'],
    fields: {
      recipient_name: text('Optionee', 'Recipient', 'Holder', 'Stakeholder Name'),
      recipient_email: text('Email'),
      grant_date: assume(localToday, day('Grant Date', 'Issue Date')),
      shares_granted: count('Shares Granted', 'Quantity'),
      shares_vested: count('Vested Shares', 'Vested'),
      shares_exercised: count('Exercised Shares', 'Exercised'),
      strike_price: amount('Exercise Price', 'Strike Price', 'Strike'),
      current_fmv: amount('FMV', 'Fair Market Value'),
      vesting_period_months: assume(48, count('Vesting Period (Months)')),
      cliff_months: assume(12, count('Cliff (Months)', 'Cliff')),
      grant_type: kind(guessGrantType, 'Grant Type', 'Security Type'),
    },
  },
}

const pulley: ProviderMap = {
  nothingFound: 'No holders or options detected in Pulley export.',
  shareClasses: {
    sheets: ['class'],
    fields: {
      name: text('Class Name', 'Name'),
      authorized_shares: count('Authorized'),
      issued_shares: count('Issued'),
      price_per_share: amount('PPS', 'Price'),
      liquidation_preference: assume(1, times('Liquidation Preference')),
      seniority: count('Seniority'),
    },
  },
  shareholders: {
    sheets: ['holder'],
    fields: {
      name: text('Holder', 'Name'),
      email: text('Email'),
      type: assume('entity', text()),
      shares: count('Shares', 'Total Shares'),
      invested_amount: amount('Invested', 'Investment'),
      share_class_name: text('Class Name', 'Class'),
    },
  },
  rounds: {
    sheets: ['round'],
    fields: {
      name: text('Round', 'Name'),
      round_date: day('Close Date', 'Date'),
      raised_amount: amount('Raised', 'Amount'),
      pre_money_valuation: amount('Pre-money', 'Pre Money'),
      price_per_share: amount('PPS'),
      shares_issued: count('Shares Issued'),
      lead_investor: text('Lead'),
    },
  },
  grants: {
    sheets: ['option'],
    fields: {
      recipient_name: text('Holder', 'Recipient', 'Name'),
      recipient_email: text('Email'),
      grant_date: assume(localToday, day('Grant Date')),
      shares_granted: count('Granted Options', 'Shares'),
      shares_vested: count('Vested Options', 'Vested'),
      shares_exercised: count('Exercised Options', 'Exercised'),
      strike_price: amount('Strike Price', 'Strike'),
      current_fmv: amount('FMV'),
      vesting_period_months: assume(48, count('Vesting Months')),
      cliff_months: assume(12, count('Cliff')),
      grant_type: assume('iso', text()),
    },
  },
}

const angelList: ProviderMap = {
  nothingFound: 'No investors detected in AngelList export.',
  shareholders: {
    sheets: ['investor', 'investment'],
    fields: {
      name: text('Investor Name', 'Name'),
      email: text('Email'),
      type: assume('angel', text()),
      shares: count('Shares'),
      invested_amount: amount('Investment Amount', 'Amount'),
      share_class_name: text('Security', 'Class'),
    },
  },
}

// ---------------------------------------------------------------- reading it

const emptyPayload = (provider: Provider): ProviderPayload => ({
  provider,
  shareClasses: [],
  shareholders: [],
  rounds: [],
  grants: [],
  warnings: [],
  problems: [],
})

type Values = Record<string, Value>

/** What follows from other values. */
function complete(entity: EntityKind, values: Values): Values {
  if (entity === 'shareClasses') return { ...values, class_type: classTypeOf(String(values.name)) }
  if (entity !== 'rounds') return values
  const [before, raised] = [Number(values.pre_money_valuation), Number(values.raised_amount)]
  return { ...values, post_money_valuation: before + raised }
}

function refusedGrant({ shares_granted: granted, shares_exercised: exercised }: Values) {
  if (!Number(granted)) return 'No shares granted'
  return Number(exercised) > Number(granted) ? 'More exercised than granted' : undefined
}

function mapExport(
  map: ProviderMap,
  provider: Provider,
  sheets: ProviderSheets,
  how: Conventions,
): ProviderPayload {
  const payload = emptyPayload(provider)
  for (const entity of ['shareClasses', 'shareholders', 'rounds', 'grants'] as const) {
    const { sheets: keywords = [], fields = {} } = map[entity] ?? {}
    const nameField = entity === 'grants' ? 'recipient_name' : 'name'
    for (const record of findSheetRows(sheets, keywords)) {
      const values: Values = {}
      const assumed: string[] = []
      const problems: RowProblem[] = []
      for (const [key, field] of Object.entries(fields)) {
        const cell = pickField(record, field.headers)
        const value = field.read(cell, how)
        const reason =
          value === undefined
            ? field.unreadable
            : typeof value === 'number'
              ? field.refused?.(value)
              : undefined
        const label = field.headers[0]
        if (reason) problems.push({ row: record.row, field: label, text: textOf(cell), reason })
        if (value === null && field.isGuess) assumed.push(key)
        const otherwise =
          typeof field.otherwise === 'function' ? field.otherwise() : field.otherwise
        values[key] = value ?? otherwise
      }
      const name = values[nameField]
      if (typeof name !== 'string') continue
      const refused = isTotalLine(name)
        ? 'This line is a total'
        : entity === 'grants' && refusedGrant(values)
      if (refused) problems.unshift({ row: record.row, text: name, reason: refused })
      if (problems.length === 0) {
        const known = { ...complete(entity, values), row: record.row, assumed }
        ;(payload[entity] as unknown[]).push(known)
      }
      payload.problems.push(...problems.map((problem) => ({ ...problem, kind: entity })))
    }
  }
  if (payload.shareholders.length + payload.grants.length === 0) {
    payload.warnings.push(map.nothingFound)
  }
  return payload
}

export const mapCartaExport = (sheets: ProviderSheets, how: Conventions) =>
  mapExport(carta, 'carta', sheets, how)
export const mapPulleyExport = (sheets: ProviderSheets, how: Conventions) =>
  mapExport(pulley, 'pulley', sheets, how)
export const mapAngelListExport = (sheets: ProviderSheets, how: Conventions) =>
  mapExport(angelList, 'angellist', sheets, how)

const mappers = { carta: mapCartaExport, pulley: mapPulleyExport, angellist: mapAngelListExport }

/** Maps a file by its provider: the one that the user names, else the one it looks like. */
export function parseProviderExport(
  sheets: ProviderSheets,
  how: Conventions,
  named?: Provider,
): { detection: ProviderDetection; payload: ProviderPayload } {
  const detection = detectCapTableProvider(sheets)
  const provider = named ?? detection.provider
  if (provider !== 'generic') return { detection, payload: mappers[provider](sheets, how) }
  const warnings = [
    'No matching provider detected. Please use the standard Import dialog for generic CSV/XLSX files.',
  ]
  return { detection, payload: { ...emptyPayload('generic'), warnings } }
}
