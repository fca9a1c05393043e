import { netByAccount, type ReportAccount, total } from './balances.ts'
import { isDepreciation, valueLost } from './depreciation.ts'

const investingTypes = ['fixed_asset', 'other_asset', 'intangible_asset']
const financingTypes = ['long_term_liability', 'equity']

/** Money in the till or at the bank. Only an asset can be that: "Bank Fees" is a cost. */
export const isCashAccount = ({ account_type, sub_type, name }: ReportAccount): boolean =>
  account_type === 'asset' &&
  (sub_type === 'cash' || sub_type === 'bank' || /cash|bank/i.test(name))

interface CashFlowAdjustment {
  id: string
  name: string
  type: string
  sub: string | null
  /** In the account's own sign: above 0 when it grew. */
  delta: number
}

/**
 * Where the money of a period came from and went, beginning with what was earned. Every account belongs to
 * one part, so that the change is that of the cash accounts.
 */
export function buildCashFlow(
  accounts: readonly ReportAccount[],
  sums: Parameters<typeof netByAccount>[0],
) {
  const nets = netByAccount(sums)
  const moved = accounts.filter(({ id }) => (nets.get(id) ?? 0) !== 0)
  const isResult = ({ account_type }: ReportAccount) =>
    account_type === 'revenue' || account_type === 'expense'
  const rowOf = ({ id, name, account_type, sub_type }: ReportAccount): CashFlowAdjustment => {
    const net = nets.get(id) ?? 0
    return {
      id,
      name,
      type: account_type,
      sub: sub_type,
      delta: account_type === 'asset' ? net : -net,
    }
  }
  /** What an account that grew did to the money. */
  const flow = ({ type, delta }: CashFlowAdjustment) => (type === 'asset' ? 0 - delta : delta)
  const flowOf = (rows: readonly CashFlowAdjustment[]) => total(rows.map(flow))

  const cashAccounts = moved.filter(isCashAccount).map(rowOf)
  const others = moved.filter((account) => !isResult(account) && !isCashAccount(account)).map(rowOf)
  const isInvesting = ({ type, sub }: CashFlowAdjustment) =>
    type === 'asset' && investingTypes.includes(sub ?? '')
  // What an asset lost in value moved no money: it goes back to what was earned, and out of what was invested.
  const depreciation = moved
    .filter(isDepreciation)
    .map((account) => ({ ...rowOf(account), delta: nets.get(account.id) ?? 0 }))
  const lost = total(depreciation.map(({ delta }) => delta))
  const kept = others.find((row) => isInvesting(row) && valueLost.test(row.name))
  const withoutLoss: CashFlowAdjustment = {
    ...{ id: 'depreciation', name: 'Depreciation', type: 'asset', sub: 'fixed_asset' },
    ...kept,
    delta: total([kept?.delta ?? 0, lost]),
  }

  const isFinancing = ({ type, sub }: CashFlowAdjustment) =>
    type === 'equity' || financingTypes.includes(sub ?? '')
  const investingRows = [
    ...others.filter((row) => isInvesting(row) && row !== kept),
    ...(withoutLoss.delta === 0 ? [] : [withoutLoss]),
  ]
  const financingRows = others.filter(isFinancing)
  const operatingAdjustments = [
    ...depreciation,
    ...others.filter((row) => !isInvesting(row) && !isFinancing(row)),
  ]

  const netIncome = total(moved.filter(isResult).map(({ id }) => -(nets.get(id) ?? 0)))
  const operating = total([netIncome, flowOf(operatingAdjustments)])
  const investing = flowOf(investingRows)
  const financing = flowOf(financingRows)
  return {
    netIncome,
    operating,
    investing,
    financing,
    netChange: total([operating, investing, financing]),
    operatingAdjustments,
    investingRows,
    financingRows,
    cashAccounts,
    flow,
  }
}

export type CashFlow = ReturnType<typeof buildCashFlow>
