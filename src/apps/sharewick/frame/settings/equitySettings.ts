import { normalizeCurrencyCode } from '#lib/currency.ts'
import { equityDefaults } from '#lib/equity/equityDefaults.ts'
import { clamp } from '#lib/number.ts'
import {
  type JsonObject,
  readBoolean,
  readNumber,
  readObject,
  readOneOf,
  readText,
} from '#lib/read.ts'
import { normalizeRegion } from './detectRegion.ts'
import {
  type DateFormat,
  dateFormats,
  defaultRegion,
  type RegionCode,
  regionProfiles,
} from './regionProfiles.ts'

export const featureKeys = [
  'snapshots',
  'documents',
  'docStudio',
  'importExport',
  'alerts',
  'analytics',
  'equityCalc',
  'scenarios',
  'waterfall',
  'safes',
  'board',
  'valuations',
  'portal',
  'employeeHub',
] as const
export type FeatureKey = (typeof featureKeys)[number]
export type Features = Record<FeatureKey, boolean>

export const votingThresholds = [
  'simple_majority',
  'two_thirds',
  'three_quarters',
  'unanimous',
] as const

export interface EquitySettings {
  region: RegionCode
  currency: string
  locale: string
  dateFormat: DateFormat
  features: Features
  waterfall: {
    showPayoutCurves: boolean
    defaultMinExit: number
    defaultMaxExit: number
    defaultBankerFee: number
    defaultEscrow: number
    defaultCarveOut: number
  }
  equity: {
    taxModel: string
    defaultState: string
    defaultGrantType: string
    qsbsEligible: boolean
  }
  board: {
    enableResolutions: boolean
    enableCommittees: boolean
    minIndependentDirectors: number
    defaultTermYears: number
    votingThreshold: (typeof votingThresholds)[number]
  }
  /** Null where the company has no usual term. */
  safes: { defaultCap: number | null; defaultDiscount: number | null }
  snapshots: typeof equityDefaults.snapshots
  display: { compactNumbers: boolean }
}

const home = regionProfiles[defaultRegion]

/** What a company that never chose has. Fees stay at 0, so that no payout is cut by a guess. */
export const equitySettingsDefaults: EquitySettings = {
  region: home.code,
  currency: home.currency,
  locale: home.locale,
  dateFormat: home.dateFormat,
  features: {
    snapshots: true,
    documents: true,
    docStudio: true,
    importExport: true,
    alerts: true,
    analytics: true,
    equityCalc: true,
    scenarios: true,
    waterfall: true,
    safes: true,
    board: true,
    valuations: true,
    portal: true,
    employeeHub: true,
  },
  waterfall: {
    showPayoutCurves: true,
    defaultMinExit: 0,
    defaultMaxExit: 100_000_000,
    defaultBankerFee: 0,
    defaultEscrow: 0,
    defaultCarveOut: 0,
  },
  equity: {
    taxModel: home.taxModel,
    defaultState: '',
    defaultGrantType: 'NSO',
    qsbsEligible: false,
  },
  board: {
    enableResolutions: true,
    enableCommittees: false,
    minIndependentDirectors: 0,
    defaultTermYears: 3,
    votingThreshold: 'simple_majority',
  },
  safes: { defaultCap: null, defaultDiscount: null },
  snapshots: equityDefaults.snapshots,
  display: { compactNumbers: false },
}

/** The value under the first key that is present; older names follow the current one. */
const pick = (source: JsonObject, ...keys: string[]): unknown =>
  keys.map((key) => source[key]).find((value) => value !== undefined)

const readPercent = (value: unknown, fallback: number) => clamp(readNumber(value, fallback), 0, 100)

const readWhole = (value: unknown, fallback: number, least: number, most: number) =>
  clamp(Math.round(readNumber(value, fallback)), least, most)

// Later names win over earlier ones, and the current name over all of them.
const olderFeatureNames: [older: string, current: FeatureKey][] = [
  ['employee_hub', 'employeeHub'],
  ['employees', 'employeeHub'],
  ['importexport', 'importExport'],
  ['import_export', 'importExport'],
  ['equity_calc', 'equityCalc'],
  ['equity', 'equityCalc'],
]

export function normalizeFeatures(value: unknown): Features {
  const stored = readObject(value)
  const features = { ...equitySettingsDefaults.features }
  for (const key of featureKeys) features[key] = readBoolean(stored[key], features[key])
  for (const [older, current] of olderFeatureNames) {
    if (stored[current] === undefined) {
      features[current] = readBoolean(stored[older], features[current])
    }
  }
  return features
}

export function normalizeWaterfallSettings(value: unknown): EquitySettings['waterfall'] {
  const stored = readObject(value)
  const defaults = equitySettingsDefaults.waterfall
  const amount = (fallback: number, ...keys: string[]) =>
    Math.max(0, readNumber(pick(stored, ...keys), fallback))
  const percent = (fallback: number, ...keys: string[]) =>
    readPercent(pick(stored, ...keys), fallback)
  const defaultMinExit = amount(defaults.defaultMinExit, 'defaultMinExit', 'minExit')
  return {
    showPayoutCurves: readBoolean(
      pick(stored, 'showPayoutCurves', 'payoutCurves'),
      defaults.showPayoutCurves,
    ),
    defaultMinExit,
    defaultMaxExit: Math.max(
      defaultMinExit,
      amount(defaults.defaultMaxExit, 'defaultMaxExit', 'maxExit'),
    ),
    defaultBankerFee: percent(defaults.defaultBankerFee, 'defaultBankerFee', 'bankerFee'),
    defaultEscrow: percent(defaults.defaultEscrow, 'defaultEscrow', 'escrow'),
    defaultCarveOut: percent(defaults.defaultCarveOut, 'defaultCarveOut', 'carveOut'),
  }
}

export function normalizeEquityGroup(value: unknown): EquitySettings['equity'] {
  const stored = readObject(value)
  const defaults = equitySettingsDefaults.equity
  const text = (fallback: string, ...keys: string[]) => readText(pick(stored, ...keys), fallback)
  return {
    taxModel: text(defaults.taxModel, 'taxModel', 'tax_model'),
    defaultState: text(defaults.defaultState, 'defaultState', 'state').toUpperCase(),
    defaultGrantType: text(
      defaults.defaultGrantType,
      'defaultGrantType',
      'grantType',
    ).toUpperCase(),
    qsbsEligible: readBoolean(pick(stored, 'qsbsEligible', 'qsbs'), defaults.qsbsEligible),
  }
}

export function normalizeBoardSettings(value: unknown): EquitySettings['board'] {
  const stored = readObject(value)
  const defaults = equitySettingsDefaults.board
  return {
    enableResolutions: readBoolean(stored.enableResolutions, defaults.enableResolutions),
    enableCommittees: readBoolean(stored.enableCommittees, defaults.enableCommittees),
    minIndependentDirectors: readWhole(
      stored.minIndependentDirectors,
      defaults.minIndependentDirectors,
      0,
      50,
    ),
    defaultTermYears: readWhole(stored.defaultTermYears, defaults.defaultTermYears, 1, 20),
    votingThreshold: readOneOf(stored.votingThreshold, votingThresholds, defaults.votingThreshold),
  }
}

function normalizeSafeSettings(value: unknown): EquitySettings['safes'] {
  const { defaultCap, defaultDiscount } = readObject(value)
  return {
    defaultCap: readNumber(defaultCap, 0) > 0 ? readNumber(defaultCap, 0) : null,
    defaultDiscount: readPercent(defaultDiscount, 0) || null,
  }
}

export function normalizeSnapshotSettings(value: unknown): EquitySettings['snapshots'] {
  const stored = readObject(value)
  const defaults = equitySettingsDefaults.snapshots
  return {
    autoOnRoundClose: readBoolean(stored.autoOnRoundClose, defaults.autoOnRoundClose),
    autoOnGrantExercise: readBoolean(stored.autoOnGrantExercise, defaults.autoOnGrantExercise),
    maxRetention: readWhole(
      pick(stored, 'maxRetention', 'retention'),
      defaults.maxRetention,
      1,
      1000,
    ),
    labelFormat: readText(stored.labelFormat, defaults.labelFormat),
  }
}

function normalizeLocale(value: unknown): string {
  try {
    const [locale] = Intl.NumberFormat.supportedLocalesOf(readText(value, ''))
    return locale ?? equitySettingsDefaults.locale
  } catch {
    return equitySettingsDefaults.locale
  }
}

/** A complete settings object, whatever was stored. */
export function normalizeEquitySettings(value: unknown): EquitySettings {
  const stored = readObject(value)
  const defaults = equitySettingsDefaults
  return {
    region: normalizeRegion(pick(stored, 'region', 'regionCode')),
    currency: normalizeCurrencyCode(stored.currency) ?? defaults.currency,
    locale: normalizeLocale(pick(stored, 'locale', 'lang')),
    dateFormat: readOneOf(pick(stored, 'dateFormat', 'dateFmt'), dateFormats, defaults.dateFormat),
    features: normalizeFeatures(stored.features),
    waterfall: normalizeWaterfallSettings(stored.waterfall),
    equity: normalizeEquityGroup(stored.equity),
    board: normalizeBoardSettings(stored.board),
    safes: normalizeSafeSettings(stored.safes),
    snapshots: normalizeSnapshotSettings(stored.snapshots),
    display: {
      compactNumbers: readBoolean(
        readObject(stored.display).compactNumbers,
        defaults.display.compactNumbers,
      ),
    },
  }
}
