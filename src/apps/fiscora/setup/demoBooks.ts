import { addDays, addMonths, type Day } from '#lib/day.ts'

/** An entry by hand. */
interface DemoPosting {
  date: Day
  description: string
  /** By the code of an account in the starter chart. */
  lines: { code: string; debit?: number; credit?: number }[]
}

/** An invoice or a bill, in force from its date. */
interface DemoDocument {
  date: Day
  due_date: Day
  kind: 'invoice' | 'bill'
  /** What its payment names. */
  key: string
  contact: string
  lines: {
    description: string
    code: string
    quantity: number
    unit_price: number
    rate?: number
  }[]
}

interface DemoPayment {
  date: Day
  pays: string
}

/** Goods that come in, at their cost, or go out, below 0. */
interface DemoMovement {
  date: Day
  description: string
  goods: { name: string; quantity: number; unit_cost?: number; unit_price?: number }[]
}

export type DemoEntry = DemoPosting | DemoDocument | DemoPayment | DemoMovement

/** Whole amounts by the code of their account: debits above zero, credits below. */
type Amounts = Record<string, number>

interface DemoLine {
  description: string
  code: string
  /** Without tax, in cents. */
  price: number
  quantity?: number
}

interface DocumentTerms {
  /** Percent of tax. */
  rate?: number
  /** Days until it is due. */
  days?: number
  /** Days until it is paid. */
  paidAfter?: number
}

export interface DemoMonth {
  /** 0 for the first month of the books. */
  at: number
  /** One of the figures, in turn by month. */
  pick: <Figure>(...figures: [Figure, ...Figure[]]) => Figure
  /** Posts an entry. Amounts are in cents. */
  post: (day: number, description: string, amounts: Amounts) => void
  /** Sends an invoice to a customer. */
  invoice: (day: number, contact: string, lines: DemoLine[], terms?: DocumentTerms) => void
  /** Books what a supplier charges. */
  bill: (day: number, contact: string, lines: DemoLine[], terms?: DocumentTerms) => void
  move: (day: number, description: string, goods: DemoMovement['goods']) => void
  /** What an account that isn't the bank's holds by now, in cents; what is owed or earned is below zero. */
  balance: (code: string) => number
}

/** The books of the last year, told month by month up to today. */
export function keepDemoBooks(today: Day, tell: (month: DemoMonth) => void): DemoEntry[] {
  const entries: DemoEntry[] = []
  const balances = new Map<string, number>()
  const balance = (code: string) => balances.get(code) ?? 0
  const add = (code: string, cents: number) => balances.set(code, balance(code) + cents)
  for (let at = 0; at < 12; at += 1) {
    const month = addMonths(`${today.slice(0, 7)}-01`, at - 11).slice(0, 7)
    const dateOf = (day: number) => `${month}-${String(day).padStart(2, '0')}`
    const document =
      (kind: DemoDocument['kind']): DemoMonth['invoice'] =>
      (day, contact, lines, { rate, days = 30, paidAfter = days } = {}) => {
        const date = dateOf(day)
        if (date > today) return
        const key = `${kind} ${entries.length}`
        for (const { code, price, quantity = 1 } of lines) {
          const sign = kind === 'invoice' ? -1 : 1
          add(code, sign * price * quantity)
          const tax = Math.round((price * quantity * (rate ?? 0)) / 100)
          add(kind === 'invoice' ? '2200' : '1410', sign * tax)
        }
        entries.push({
          date,
          due_date: addDays(date, days),
          kind,
          key,
          contact,
          lines: lines.map(({ description, code, price, quantity = 1 }) => ({
            description,
            code,
            quantity,
            unit_price: price / 100,
            ...(rate !== undefined && { rate }),
          })),
        })
        const paid = addDays(date, paidAfter)
        if (paid <= today) entries.push({ date: paid, pays: key })
      }
    tell({
      at,
      pick: (...figures) => figures[at % figures.length] ?? figures[0],
      balance,
      post: (day, description, amounts) => {
        const date = dateOf(day)
        if (date > today) return
        const lines = Object.entries(amounts)
          .filter(([, cents]) => cents !== 0)
          .sort(([, a], [, b]) => Math.sign(b) - Math.sign(a))
        if (lines.length === 0) return
        for (const [code, cents] of lines) add(code, cents)
        entries.push({
          date,
          description,
          lines: lines.map(([code, cents]) =>
            cents > 0 ? { code, debit: cents / 100 } : { code, credit: -cents / 100 },
          ),
        })
      },
      invoice: document('invoice'),
      bill: document('bill'),
      move: (day, description, goods) => {
        const date = dateOf(day)
        if (date <= today) entries.push({ date, description, goods })
      },
    })
  }
  // Numbers follow the days.
  return entries.sort((a, b) => a.date.localeCompare(b.date))
}
