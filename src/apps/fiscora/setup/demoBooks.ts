import { addMonths, type Day } from '#lib/day.ts'

interface DemoLine {
  /** Of the account in the starter chart. */
  code: string
  debit?: number
  credit?: number
}

export interface DemoEntry {
  date: Day
  description: string
  lines: DemoLine[]
}

/** Whole amounts by the code of their account: debits above zero, credits below. */
type Amounts = Record<string, number>

export interface DemoMonth {
  /** 0 for the first month of the books. */
  at: number
  /** One of the figures, in turn by month. */
  pick: (...figures: number[]) => number
  /** Posts an entry. Amounts are in cents. */
  post: (day: number, description: string, amounts: Amounts) => void
  /** What an account holds by now, in cents; what is owed or earned is below zero. */
  balance: (code: string) => number
}

/** The books of the last year, told month by month up to today. */
export function keepDemoBooks(today: Day, tell: (month: DemoMonth) => void): DemoEntry[] {
  const entries: DemoEntry[] = []
  const balances = new Map<string, number>()
  const balance = (code: string) => balances.get(code) ?? 0
  for (let at = 0; at < 12; at += 1) {
    const month = addMonths(`${today.slice(0, 7)}-01`, at - 11).slice(0, 7)
    tell({
      at,
      pick: (...figures) => figures[at % figures.length] ?? 0,
      balance,
      post: (day, description, amounts) => {
        const date = `${month}-${String(day).padStart(2, '0')}`
        if (date > today) return
        const lines = Object.entries(amounts)
          .filter(([, cents]) => cents !== 0)
          .sort(([, a], [, b]) => Math.sign(b) - Math.sign(a))
        if (lines.length === 0) return
        for (const [code, cents] of lines) balances.set(code, balance(code) + cents)
        entries.push({
          date,
          description,
          lines: lines.map(([code, cents]) =>
            cents > 0 ? { code, debit: cents / 100 } : { code, credit: -cents / 100 },
          ),
        })
      },
    })
  }
  // Numbers follow the days.
  return entries.sort((a, b) => a.date.localeCompare(b.date))
}
