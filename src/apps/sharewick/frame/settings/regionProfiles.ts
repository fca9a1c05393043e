import type { NumberSystem } from '#lib/money.ts'
import { type Notation, notationChoices } from '#lib/notation.ts'

export type RegionCode = 'us' | 'uk_eu' | 'middle_east' | 'saudi_arabia' | 'india' | 'sea'

/** Concepts that go by another name from region to region. The glossary explains each of them. */
export type RegionTerm =
  | 'common_shares'
  | 'preferred_shares'
  | 'shareholder'
  | 'share_register'
  | 'articles'
  | 'board_consent'
  | 'option_plan'
  | 'fair_market_value'
  | 'valuation'
  | 'safe'

export type DateFormat = Notation['date_format']
export const dateFormats = Object.keys(notationChoices.date_format) as DateFormat[]

/** How a person's gain from employee equity is taxed where the company sits. */
export type TaxModel =
  | 'federal_and_state_tax'
  | 'income_tax_and_social_security'
  | 'no_personal_income_tax'
  | 'perquisite_tax'
  | 'employment_income_tax'

export interface RegionProfile {
  code: RegionCode
  label: string
  flag: string
  currency: string
  locale: string
  dateFormat: DateFormat
  numberSystem: NumberSystem
  taxModel: TaxModel
  shareTerms: { common: string }
  safeTerms: { safe: string }
  valuationLabel: string
  terms: Record<RegionTerm, string>
  /** Names as people pick them and as companies store them. */
  jurisdictions: string[]
}

type Source = Omit<RegionProfile, 'code' | 'shareTerms' | 'safeTerms' | 'valuationLabel'>

const profile = (code: RegionCode, source: Source): RegionProfile => ({
  code,
  ...source,
  shareTerms: { common: source.terms.common_shares },
  safeTerms: { safe: source.terms.safe },
  valuationLabel: source.terms.valuation,
})

export const defaultRegion: RegionCode = 'us'

export const regionProfiles: Record<RegionCode, RegionProfile> = {
  us: profile('us', {
    label: 'United States',
    flag: '🇺🇸',
    currency: 'USD',
    locale: 'en-US',
    dateFormat: 'MM/dd/yyyy',
    numberSystem: 'western',
    taxModel: 'federal_and_state_tax',
    terms: {
      common_shares: 'Common stock',
      preferred_shares: 'Preferred stock',
      shareholder: 'Stockholder',
      share_register: 'Stock ledger',
      articles: 'Certificate of incorporation',
      board_consent: 'Board consent',
      option_plan: 'Equity incentive plan',
      fair_market_value: 'Fair market value',
      valuation: '409A valuation',
      safe: 'SAFE',
    },
    jurisdictions: [
      'Delaware',
      'California',
      'Colorado',
      'Florida',
      'Illinois',
      'Massachusetts',
      'Nevada',
      'New Jersey',
      'New York',
      'North Carolina',
      'Pennsylvania',
      'Texas',
      'Utah',
      'Virginia',
      'Washington',
      'Wyoming',
    ],
  }),

  uk_eu: profile('uk_eu', {
    label: 'UK & Europe',
    flag: '🇬🇧',
    currency: 'GBP',
    locale: 'en-GB',
    dateFormat: 'dd/MM/yyyy',
    numberSystem: 'western',
    taxModel: 'income_tax_and_social_security',
    terms: {
      common_shares: 'Ordinary shares',
      preferred_shares: 'Preference shares',
      shareholder: 'Shareholder',
      share_register: 'Register of members',
      articles: 'Articles of association',
      board_consent: 'Board resolution',
      option_plan: 'Share option plan',
      fair_market_value: 'Actual market value (AMV)',
      valuation: 'HMRC valuation',
      safe: 'Advance subscription agreement (ASA)',
    },
    jurisdictions: [
      'England & Wales',
      'Scotland',
      'Northern Ireland',
      'Ireland',
      'Austria',
      'Belgium',
      'Czechia',
      'Denmark',
      'Estonia',
      'Finland',
      'France',
      'Germany',
      'Italy',
      'Latvia',
      'Lithuania',
      'Luxembourg',
      'Netherlands',
      'Norway',
      'Poland',
      'Portugal',
      'Spain',
      'Sweden',
      'Switzerland',
    ],
  }),

  middle_east: profile('middle_east', {
    label: 'Middle East',
    flag: '🇦🇪',
    currency: 'AED',
    locale: 'en-AE',
    dateFormat: 'dd/MM/yyyy',
    numberSystem: 'western',
    taxModel: 'no_personal_income_tax',
    terms: {
      common_shares: 'Ordinary shares',
      preferred_shares: 'Preference shares',
      shareholder: 'Shareholder',
      share_register: 'Share register',
      articles: 'Articles of association',
      board_consent: 'Board resolution',
      option_plan: 'Employee share option plan (ESOP)',
      fair_market_value: 'Fair market value',
      valuation: 'Fair market valuation',
      safe: 'SAFE',
    },
    jurisdictions: [
      'Abu Dhabi Global Market (ADGM)',
      'Dubai International Financial Centre (DIFC)',
      'Dubai Multi Commodities Centre (DMCC)',
      'UAE mainland',
      'Bahrain',
      'Egypt',
      'Jordan',
      'Kuwait',
      'Oman',
      'Qatar',
      'Qatar Financial Centre (QFC)',
    ],
  }),

  saudi_arabia: profile('saudi_arabia', {
    label: 'Saudi Arabia',
    flag: '🇸🇦',
    currency: 'SAR',
    locale: 'en-SA',
    dateFormat: 'dd/MM/yyyy',
    numberSystem: 'western',
    taxModel: 'no_personal_income_tax',
    terms: {
      common_shares: 'Ordinary shares',
      preferred_shares: 'Preferred shares',
      shareholder: 'Shareholder',
      share_register: 'Shareholders register',
      articles: 'Bylaws',
      board_consent: 'Board resolution',
      option_plan: 'Employee share plan',
      fair_market_value: 'Fair value',
      valuation: 'TAQEEM-accredited valuation',
      safe: 'SAFE',
    },
    jurisdictions: ['Saudi Arabia'],
  }),

  india: profile('india', {
    label: 'India',
    flag: '🇮🇳',
    currency: 'INR',
    locale: 'en-IN',
    dateFormat: 'dd/MM/yyyy',
    numberSystem: 'indian',
    taxModel: 'perquisite_tax',
    terms: {
      common_shares: 'Equity shares',
      preferred_shares: 'Compulsorily convertible preference shares (CCPS)',
      shareholder: 'Shareholder',
      share_register: 'Register of members',
      articles: 'Articles of association',
      board_consent: 'Board resolution',
      option_plan: 'Employee stock option plan (ESOP)',
      fair_market_value: 'Fair market value',
      valuation: 'Merchant banker valuation',
      safe: 'iSAFE',
    },
    jurisdictions: ['India', 'India (GIFT City IFSC)'],
  }),

  sea: profile('sea', {
    label: 'Southeast Asia',
    flag: '🇸🇬',
    currency: 'SGD',
    locale: 'en-SG',
    dateFormat: 'dd/MM/yyyy',
    numberSystem: 'western',
    taxModel: 'employment_income_tax',
    terms: {
      common_shares: 'Ordinary shares',
      preferred_shares: 'Preference shares',
      shareholder: 'Shareholder',
      share_register: 'Register of members',
      articles: 'Constitution',
      board_consent: 'Board resolution',
      option_plan: 'Employee share option plan (ESOP)',
      fair_market_value: 'Open market value',
      valuation: 'Open market valuation',
      safe: 'SAFE',
    },
    jurisdictions: [
      'Singapore',
      'Hong Kong',
      'Indonesia',
      'Malaysia',
      'Philippines',
      'Thailand',
      'Vietnam',
    ],
  }),
}

/** How a picker lays out the regions: one alone, or several under a shared title. */
export const jurisdictionLayout: readonly { title?: string; regions: RegionCode[] }[] = [
  { regions: ['us'] },
  { regions: ['uk_eu'] },
  { title: 'Middle East', regions: ['saudi_arabia', 'middle_east'] },
  { title: 'Asia', regions: ['india', 'sea'] },
]

const compared: [label: string, read: (profile: RegionProfile) => string][] = [
  ['Currency', (profile) => profile.currency],
  ['Date Format', (profile) => profile.dateFormat],
  ['Share Terms', (profile) => profile.shareTerms.common],
  ['Valuation Label', (profile) => profile.valuationLabel],
  ['Tax Model', (profile) => profile.taxModel.replaceAll('_', ' ')],
  ['Convertible Name', (profile) => profile.safeTerms.safe],
]

/** What changes for a company that moves from one region to the other. */
export function diffRegionPresets(from: RegionCode, to: RegionCode) {
  return compared
    .map(([label, read]) => ({
      label,
      from: read(regionProfiles[from]),
      to: read(regionProfiles[to]),
    }))
    .filter((change) => change.from !== change.to)
}
