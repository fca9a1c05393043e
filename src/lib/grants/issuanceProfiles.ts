/** A region's limits on the value that a company issues to its people within twelve months. */
export interface IssuanceProfile {
  label: string
  reference: string
  /** From here on, somebody should check the rule's conditions. */
  reviewPoint?: number
  /** From here on, the rule asks for more than before. */
  planningMarker?: number
  /** The amounts' currency. */
  currency: string
  /** What the figures mean, for the screen to show. */
  note: string
  /** The day on which the figures were last checked against the reference. */
  asOf: string
}

const unlimited =
  'No limit by value is recorded for this region; conditions of other kinds may apply.'

export const issuanceProfiles = {
  us: {
    label: 'Rule 701',
    reference: '17 CFR 230.701(d) and (e)',
    reviewPoint: 1_000_000,
    planningMarker: 10_000_000,
    currency: 'USD',
    note: 'Above $1 million in twelve months, the total must stay within 15% of assets or of the outstanding class. Above $10 million, recipients must get financial statements and risk factors. Options count at their strike price.',
    asOf: '2026-03-12',
  },
  uk_eu: {
    label: 'UK small offers',
    reference: 'Public Offers and Admissions to Trading Regulations 2024, Schedule 1',
    reviewPoint: 5_000_000,
    currency: 'GBP',
    note: 'Above £5 million in twelve months, the exemption for small offers is used up, and grants rest on the one for employees. EU countries set limits of their own.',
    asOf: '2026-01-19',
  },
  middle_east: {
    label: 'Middle East',
    reference: 'Rules of each country and free zone',
    currency: 'AED',
    note: unlimited,
    asOf: '2026-03-31',
  },
  saudi_arabia: {
    label: 'Saudi Arabia',
    reference: 'Rules on the Offer of Securities and Continuing Obligations',
    currency: 'SAR',
    note: unlimited,
    asOf: '2026-03-31',
  },
  india: {
    label: 'India',
    reference: 'Companies (Share Capital and Debentures) Rules 2014, rule 12',
    currency: 'INR',
    note: 'There is no limit by value. Shareholders approve the scheme, and separately any grant of 1% or more of the issued capital to one person in a year.',
    asOf: '2026-03-31',
  },
  sea: {
    label: 'Singapore small offers',
    reference: 'Securities and Futures Act 2001, section 272A',
    reviewPoint: 5_000_000,
    currency: 'SGD',
    note: 'Above S$5 million in twelve months, the exemption for small offers is used up, and grants rest on the one for employee share schemes. Other countries set limits of their own.',
    asOf: '2026-03-31',
  },
} satisfies Record<string, IssuanceProfile>
