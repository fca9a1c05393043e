/** A rate for each part of the income that lies above the given amount. */
export type TaxBands = { above: number; rate: number }[]

export interface TaxCharge {
  label: string
  bands: TaxBands
}

export interface TaxTable {
  /** Charges of the country, social contributions included. */
  national: TaxCharge[]
  /** Charges of a state or province, by its code; the other states are not known here. */
  states?: Record<string, TaxCharge>
  /** Grant types on which nothing is due at exercise, and why that is not the end of it. */
  exempt?: { types: string[]; note: string }
  /** Whether the employer takes the tax from the holder at exercise. */
  withheld: boolean
  /** Who the rates fit, and what they leave out. */
  covers: string
  source: string
  /** The tax year or period that the rates are for. */
  validFor: string
}

const flat = (label: string, rate: number): TaxCharge => ({ label, bands: [{ above: 0, rate }] })
const noWageTax = flat('State income tax', 0)

/**
 * Flat rates that a payroll office would use or that the region's higher earners pay. Nobody's
 * own tax bill can be known from a grant, so simple and documented comes before detailed.
 */
export const taxTables = {
  us: {
    national: [
      {
        label: 'Federal income tax',
        bands: [
          { above: 0, rate: 0.22 },
          { above: 1_000_000, rate: 0.37 },
        ],
      },
      {
        label: 'Social Security',
        bands: [
          { above: 0, rate: 0.062 },
          { above: 184_500, rate: 0 },
        ],
      },
      {
        label: 'Medicare',
        bands: [
          { above: 0, rate: 0.0145 },
          { above: 200_000, rate: 0.0235 },
        ],
      },
    ],
    states: {
      CA: flat('California income tax', 0.1023),
      NY: flat('New York State income tax', 0.117),
      IL: flat('Illinois income tax', 0.0495),
      PA: flat('Pennsylvania income tax', 0.0307),
      AK: noWageTax,
      FL: noWageTax,
      NV: noWageTax,
      NH: noWageTax,
      SD: noWageTax,
      TN: noWageTax,
      TX: noWageTax,
      WA: noWageTax,
      WY: noWageTax,
    },
    exempt: {
      types: ['iso'],
      note: 'An ISO is not taxed as income at exercise, but its gain counts toward the alternative minimum tax (26% or 28%), which is not included.',
    },
    withheld: true,
    covers:
      'Employees: the flat rates for supplemental wages, as if there were no other pay this year. City taxes are not included.',
    source:
      'IRS Publication 15; Social Security wage base; California EDD and New York NYS-50-T-NYS supplemental rates',
    validFor: '2026',
  },
  uk_eu: {
    national: [flat('Income tax', 0.4), flat('National Insurance', 0.02)],
    withheld: true,
    covers:
      'Higher-rate taxpayers in England, Wales and Northern Ireland whose shares can readily be sold. Qualifying EMI options are usually free of income tax at exercise. Scotland and EU countries have rates of their own.',
    source: 'HMRC income tax and National Insurance rates',
    validFor: '2026/27',
  },
  middle_east: {
    national: [],
    withheld: false,
    covers:
      'The United Arab Emirates, Qatar, Kuwait, Bahrain and Oman, which do not tax pay. Egypt and Jordan do, and are not covered.',
    source: 'No personal income tax on employment in these countries',
    validFor: '2026',
  },
  saudi_arabia: {
    national: [],
    withheld: false,
    covers: 'Employees in Saudi Arabia, where pay is not taxed.',
    source: 'No personal income tax on employment (ZATCA)',
    validFor: '2026',
  },
  india: {
    national: [flat('Income tax with cess', 0.312)],
    withheld: true,
    covers:
      'The highest slab of the new regime (30%) with the 4% cess, without surcharge. Staff of recognised start-ups may pay later.',
    source: 'Union Budget 2026 slabs for income above ₹24 lakh',
    validFor: '2026-27',
  },
  sea: {
    national: [flat('Income tax', 0.24)],
    withheld: false,
    covers:
      'Singapore, at the highest rate for residents; most people pay less. The tax is due with the yearly assessment. Other countries have rates of their own.',
    source: 'IRAS resident tax rates, from year of assessment 2024',
    validFor: '2026',
  },
} satisfies Record<string, TaxTable>
