import { total } from '#lib/reports/balances.ts'

interface Movement {
  opening: number
  moneyIn: number
  moneyOut: number
  net: number
  closing: number
}

export interface BankAccountMovement extends Movement {
  id: string
  name: string
  institution: string | null
  currency: string
}

/** Accounts add up only with others of their currency. */
export function bankSummary(rows: readonly BankAccountMovement[]) {
  const currencies = [...new Set(rows.map(({ currency }) => currency))].sort()
  const totalsByCurrency = currencies.map((currency) => {
    const own = rows.filter((row) => row.currency === currency)
    const add = (field: keyof Movement) => total(own.map((row) => row[field]))
    return {
      currency,
      opening: add('opening'),
      moneyIn: add('moneyIn'),
      moneyOut: add('moneyOut'),
      net: add('net'),
      closing: add('closing'),
    }
  })
  return { rows, currencies, totalsByCurrency }
}
