import { type AccountNode, buildAccountTree, type LedgerAccount } from '#lib/ledger/accounts.ts'
import { total } from '#lib/reports/balances.ts'

export interface RollupNode extends Omit<AccountNode, 'children'> {
  children: RollupNode[]
  /** Its own balance and those of all accounts below it. */
  rollup: number
}

export function buildAccountRollupTree(
  accounts: readonly LedgerAccount[],
  balanceOf: (account: LedgerAccount) => number,
): RollupNode[] {
  const rolledUp = (node: AccountNode): RollupNode => {
    const children = node.children.map(rolledUp)
    return {
      ...node,
      children,
      rollup: total([balanceOf(node), ...children.map(({ rollup }) => rollup)]),
    }
  }
  return buildAccountTree(accounts).map(rolledUp)
}
