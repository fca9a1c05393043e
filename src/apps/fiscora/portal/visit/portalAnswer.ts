import { type Day, daysBetween } from '#lib/day.ts'
import { readLocaleSettings } from '#lib/ledger/localeSettings.ts'
import { writeMoney } from '#lib/notation.ts'
import { isObject, readFilled } from '#lib/read.ts'
import type { AccountMove } from '#lib/trade/statement.ts'

export type PaperKind = 'invoice' | 'estimate' | 'bill' | 'purchase_order'

export interface PortalDocument {
  kind: PaperKind
  id: string
  number: string
  status: string
  date: Day
  due: Day | null
  currency: string
  total: number
  /** What is still owed on it. */
  open: number
}

export interface PortalPaper extends PortalDocument {
  lines: {
    description: string | null
    quantity: number
    unit_price: number
    discount: number
    tax: number
    amount: number
  }[]
  subtotal: number
  tax_total: number
  notes: string | null
  terms: string | null
}

interface Party {
  name: string
  tax_id: string | null
  address: unknown
}

/** What the function `fiscora-portal` answers whoever is signed in. */
export interface PortalAnswer {
  company: Party & {
    currency: string
    logo_url: string | null
    locale: unknown
    accent: string | null
  }
  contact: Party | null
  portal_type: 'client' | 'vendor' | 'accountant'
  support_email: string | null
  message: string | null
  documents: PortalDocument[]
  /** Oldest first. */
  moves: AccountMove[]
  /** What the moves that are too old to be listed come to, by currency. */
  before: Record<string, number>
  balances: { code: string | null; name: string; debit: number; credit: number }[] | null
  /** The balances are those of this day, */
  balance_day?: Day
  /** with what was earned and spent from this one on. */
  balance_from?: Day
}

export const paperNames: Record<PaperKind, { one: string; many: string }> = {
  invoice: { one: 'Invoice', many: 'Invoices' },
  estimate: { one: 'Estimate', many: 'Estimates' },
  bill: { one: 'Bill', many: 'Bills' },
  purchase_order: { one: 'Purchase order', many: 'Orders' },
}

/** Amounts as the company writes them. */
export const moneyOf = ({ locale }: PortalAnswer['company']) => {
  const own = readLocaleSettings(locale)
  return (amount: number, currency: string) => writeMoney(amount, currency, own)
}

/** An address as it stands on paper, line by line. */
export function addressLines(address: unknown): string[] {
  if (!isObject(address)) return []
  const pick = (...keys: string[]) => keys.map((key) => readFilled(address[key])).find(Boolean)
  const place = [pick('city'), pick('state', 'region'), pick('postal_code', 'zip')]
  return [
    pick('line1', 'street'),
    pick('line2'),
    place.filter(Boolean).join(' '),
    pick('country'),
  ].filter((line): line is string => Boolean(line))
}

/** Where a document stands, in its reader's words. */
export function standingOf(
  { kind, status, due, open }: PortalDocument,
  today: Day,
): { label: string; tone: 'neutral' | 'success' | 'warning' | 'destructive' | 'primary' } {
  if (kind === 'invoice' || kind === 'bill') {
    if (open <= 0) return { label: 'Paid', tone: 'success' }
    const late = due ? daysBetween(due, today) : 0
    if (late > 0)
      return { label: `${late} ${late === 1 ? 'day' : 'days'} overdue`, tone: 'destructive' }
    return status === 'partial'
      ? { label: 'Part paid', tone: 'warning' }
      : { label: 'Open', tone: 'primary' }
  }
  if (kind === 'estimate') {
    if (status === 'sent' && due && due < today) return { label: 'Expired', tone: 'neutral' }
    if (status === 'sent') return { label: 'Waits for you', tone: 'primary' }
    if (status === 'accepted' || status === 'converted')
      return { label: 'Accepted', tone: 'success' }
    return { label: status === 'declined' ? 'Declined' : 'Expired', tone: 'neutral' }
  }
  if (status === 'received') return { label: 'Received', tone: 'success' }
  return status === 'partial'
    ? { label: 'Part received', tone: 'warning' }
    : { label: 'Ordered', tone: 'primary' }
}
