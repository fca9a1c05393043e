import { byCode, total } from '#lib/reports/balances.ts'

/** What the database added up: one sum for each equity account, and one without an account for all results. */
export interface EquitySum {
  accountId: string | null
  code: string | null
  name: string | null
  opening: number
  debits: number
  credits: number
}

interface EquityRow extends EquitySum {
  accountId: string
  name: string
  net: number
  closing: number
  synthetic?: true
}

export function equityMovements(sums: readonly EquitySum[]) {
  const rowOf = (sum: EquitySum | undefined, names: Pick<EquityRow, 'accountId' | 'name'>) => {
    const { code = null, opening = 0, debits = 0, credits = 0 } = sum ?? {}
    const net = total([credits, -debits])
    return { ...names, code, opening, debits, credits, net, closing: total([opening, net]) }
  }
  const accounts = sums
    .filter(({ accountId }) => accountId !== null)
    .map((sum): EquityRow => rowOf(sum, { accountId: sum.accountId!, name: sum.name ?? '' }))
    .sort((a, b) => byCode(asAccount(a), asAccount(b)))
  const earnings: EquityRow = {
    ...rowOf(
      sums.find(({ accountId }) => accountId === null),
      { accountId: '__earnings__', name: 'Current year earnings' },
    ),
    synthetic: true,
  }
  const rows = [...accounts, earnings]
  const add = (field: 'opening' | 'debits' | 'credits' | 'net' | 'closing') =>
    total(rows.map((row) => row[field]))
  return {
    rows,
    total: {
      opening: add('opening'),
      debits: add('debits'),
      credits: add('credits'),
      net: add('net'),
      closing: add('closing'),
    },
    hasActivity: rows.some(({ opening, debits, credits }) => opening || debits || credits),
  }
}
const asAccount = ({ accountId, code, name }: EquityRow) => ({
  id: accountId,
  code,
  name,
  account_type: 'equity',
  sub_type: null,
})
