import type { DateOrder } from './values.ts'

/** A kind of program that people move over from, and how its files are made there. */
export interface MigrationSource {
  id: string
  label: string
  /** How it writes "03/04/2024", where a file leaves that open. */
  dateOrder: DateOrder
  /** The way to its export files, step by step. */
  guide: readonly string[]
}

export const migrationSources: readonly MigrationSource[] = [
  {
    id: 'online-us',
    label: 'Online accounting, United States',
    dateOrder: 'mdy',
    guide: [
      'Open Reports, run the trial balance for the day before you begin here, and export it to Excel.',
      'Export the chart of accounts, the customers and the vendors from their own lists.',
      'Export the invoice list and the bill list with “Balance” or “Amount paid” among the columns.',
    ],
  },
  {
    id: 'online',
    label: 'Online accounting, other countries',
    dateOrder: 'dmy',
    guide: [
      'Export the trial balance for the day before you begin here from the reports.',
      'Under the accounting settings, export the chart of accounts; contacts have an export of their own.',
      'Export sales invoices and purchase bills as CSV, with all statuses.',
    ],
  },
  {
    id: 'desktop-us',
    label: 'Desktop program, United States',
    dateOrder: 'mdy',
    guide: [
      'Open each list (accounts, customers, vendors, items) and choose Export or Print to file, as CSV or Excel.',
      'Run the open invoices, the unpaid bills and the trial balance as reports, and save each as Excel.',
    ],
  },
  {
    id: 'desktop',
    label: 'Desktop program, other countries',
    dateOrder: 'dmy',
    guide: [
      'Export the nominal ledger, the customers and the suppliers, each as CSV.',
      'Save the trial balance and the lists of sales and purchase invoices as Excel or CSV.',
    ],
  },
  {
    id: 'other',
    label: 'Spreadsheets, or another program',
    dateOrder: 'dmy',
    guide: [
      'One table per file or sheet, with the names of its columns above it. Titles and totals may stay.',
      'For the balances: a trial balance with the columns Account, Debit and Credit.',
      'For what is owed: invoices and bills with number, name, date, total and amount paid.',
    ],
  },
]

export const findMigrationSource = (id: string): MigrationSource =>
  migrationSources.find((source) => source.id === id) ?? migrationSources.at(-1)!
