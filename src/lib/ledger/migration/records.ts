import type { AccountType } from '../accounts.ts'

/** What the row parsers make of each kind of data. A field that the file doesn't give is null. */
export interface AccountRecord {
  code: string
  name: string
  account_type: AccountType | null
  sub_type: string | null
  description: string | null
  /** The type as the file writes it. */
  source_type: string
}

export type ContactType = 'customer' | 'vendor' | 'both'

export interface ContactRecord {
  name: string
  contact_type: ContactType
  email: string | null
  phone: string | null
  company_name: string | null
  tax_id: string | null
  payment_terms: number | null
  currency: string | null
  notes: string | null
}

export interface ItemRecord {
  name: string
  sku: string | null
  description: string | null
  purchase_description?: string
  item_type: 'product' | 'non_inventory' | 'service'
  track_inventory: boolean
  unit_price: number
  cost_price: number
}

export interface DocumentLineRecord {
  description: string
  quantity: number
  unit_price: number
  /** Without tax. */
  amount: number
  tax_amount: number
  account_code: string | null
}

export interface DocumentRecord {
  contact_name: string
  issue_date: string
  due_date: string
  currency: string
  status: string
  amount_paid: number
  notes: string | null
  lines: DocumentLineRecord[]
}
export interface InvoiceRecord extends DocumentRecord {
  invoice_number: string
}
export interface BillRecord extends DocumentRecord {
  bill_number: string
}

export interface BalanceRecord {
  account_code: string | null
  account_name: string
  debit: number
  credit: number
  /** The account that was chosen for it, where neither its code nor its name finds one. */
  account_id?: string
}

export interface JournalRecord {
  entry_number: string | null
  date: string
  reference: string | null
  description: string | null
  lines: (BalanceRecord & { description: string | null })[]
}

/** The records of any number of sheets, by kind. */
export interface MigrationBundle {
  accounts: AccountRecord[]
  contacts: ContactRecord[]
  items: ItemRecord[]
  invoices: InvoiceRecord[]
  bills: BillRecord[]
  journals: JournalRecord[]
  trial_balance: BalanceRecord[]
}

export const emptyBundle = (): MigrationBundle => ({
  accounts: [],
  contacts: [],
  items: [],
  invoices: [],
  bills: [],
  journals: [],
  trial_balance: [],
})
