import { accountTypes, type LedgerAccount } from '#lib/ledger/accounts.ts'
import { isResult, netByAccount, total } from '#lib/reports/balances.ts'
import { periodSubtitle } from '#lib/reports/period.ts'
import { accountTypeLooks } from '../../ledger/accounts/accountTypeLooks.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportDayPicker, useReportDay } from '../kit/ReportDay.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import type { ReportRow } from '../kit/ReportSheet.tsx'
import { ReportTable } from '../kit/ReportTable.tsx'
import { useBalances } from '../statements/useBalances.ts'
import { AccountTreeRow } from './AccountTreeRow.tsx'
import { buildAccountRollupTree, type RollupNode } from './accountRollup.ts'
import { natural } from './generalLedger.ts'

const flatten = (nodes: readonly RollupNode[]): RollupNode[] =>
  nodes.flatMap((node) => [node, ...flatten(node.children)])

/** The chart of accounts as a tree, with what each account and each branch holds on a day. */
export default function AccountBalancesReport() {
  const { day, setDay } = useReportDay()
  const { query, periods } = useBalances(day)

  type Books = NonNullable<typeof query.data>
  const treesOf = ({ accounts, earlier, year }: Books) => {
    const [before, since] = [netByAccount(earlier), netByAccount(year)]
    const balanceOf = (account: LedgerAccount) =>
      natural(
        account.account_type,
        total([isResult(account) ? 0 : (before.get(account.id) ?? 0), since.get(account.id) ?? 0]),
      )
    // An account without postings is only there to hold those below it.
    const shown = new Set([...before.keys(), ...since.keys()])
    const byId = new Map(accounts.map((account) => [account.id, account]))
    for (const id of shown) {
      const above = byId.get(id)?.parent_account_id
      if (above) shown.add(above)
    }
    const trees = accountTypes
      .map((type) => ({
        type,
        nodes: buildAccountRollupTree(
          accounts.filter((account) => account.account_type === type && shown.has(account.id)),
          balanceOf,
        ),
      }))
      .filter(({ nodes }) => nodes.length > 0)
    return { trees, balanceOf }
  }

  return (
    <ReportPage
      query={query}
      controls={<ReportDayPicker value={day} onChange={setDay} />}
      emptyText="Nothing was posted up to this day"
      report={(books) => {
        const { trees, balanceOf } = treesOf(books)
        return {
          filename: `account-balances-${day}`,
          title: 'Account Balances',
          subtitle: periodSubtitle(undefined, day),
          sheets: [
            {
              name: 'Account Balances',
              columns: [
                { header: 'Code', width: 10 },
                { header: 'Account', width: 42 },
                { header: 'Balance', kind: 'money' },
                { header: 'With sub-accounts', kind: 'money', width: 18 },
              ],
              rows: trees.flatMap(({ type, nodes }): ReportRow[] => [
                { kind: 'section', cells: [accountTypeLooks[type].label] },
                ...flatten(nodes).map(
                  (node): ReportRow => ({
                    kind: 'data',
                    indent: node.depth,
                    cells: [
                      node.code,
                      node.name,
                      balanceOf(node),
                      node.children.length > 0 ? node.rollup : null,
                    ],
                  }),
                ),
              ]),
            },
          ],
        }
      }}
    >
      {(books, onDrill) => {
        const { trees, balanceOf } = treesOf(books)
        return trees.map(({ type, nodes }) => (
          <ReportCard key={type}>
            <ReportTable
              label={accountTypeLooks[type].label}
              // The same columns under every heading.
              className="max-h-none [&_table]:table-fixed [&_th:first-child]:w-[45%]"
              headers={[
                accountTypeLooks[type].label,
                'Kind',
                { label: 'Balance', right: true },
                { label: 'With sub-accounts', right: true },
              ]}
            >
              {nodes.map((node) => (
                <AccountTreeRow
                  key={node.id}
                  node={node}
                  balanceOf={balanceOf}
                  onOpen={
                    onDrill &&
                    (({ id, code, name, account_type }) =>
                      onDrill({
                        label: [code, name].filter(Boolean).join(' '),
                        accountIds: [id],
                        period: isResult({ account_type }) ? periods.year : { to: day },
                        creditNormal: account_type !== 'asset' && account_type !== 'expense',
                      }))
                  }
                />
              ))}
            </ReportTable>
          </ReportCard>
        ))
      }}
    </ReportPage>
  )
}
