import { useMemo } from 'react'
import { Notice } from '#core/ui/Notice.tsx'
import type { MigrationLookups, OpeningEntry } from '#lib/ledger/migration/plan.ts'
import type { AccountRecord } from '#lib/ledger/migration/records.ts'
import { accountOfLine, accountResolver } from '#lib/ledger/migration/resolveAccount.ts'
import { nameKey, plural } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { AccountPicker } from '../ledger/accounts/AccountPicker.tsx'
import { useChartOfAccounts } from '../ledger/accounts/useChartOfAccounts.ts'

interface OpeningBalancesProps {
  entry: OpeningEntry
  lookups: MigrationLookups
  /** Accounts that the same import adds. */
  created: readonly AccountRecord[]
  onChoose: (index: number, accountId: string | null) => void
}

const amounts = 'text-right tabular-nums'

/** The opening entry line by line: the balance of the old books, and the account that takes it over. */
export function OpeningBalances({ entry, lookups, created, onChoose }: OpeningBalancesProps) {
  const { money } = useFinanceFormats()
  const { accounts } = useChartOfAccounts()
  const find = useMemo(
    () =>
      accountResolver<{ id?: string; code: string | null; name: string }>([
        ...lookups.accounts,
        ...created.map(({ code, name }) => ({ code, name })),
      ]),
    [lookups, created],
  )
  const lines = entry.lines.map((line) => {
    const found = accountOfLine(find, line)
    const account = found && 'name' in found ? found : undefined
    return {
      ...line,
      account,
      isOther: account !== undefined && !nameKey(line.account_name).includes(nameKey(account.name)),
      isMissing: !found,
    }
  })
  const missing = lines.filter(({ isMissing }) => isMissing).length
  const other = lines.filter(({ isOther }) => isOther).length
  return (
    <section className="flex flex-col gap-3">
      <h3 className="font-medium">Opening balances</h3>
      {missing > 0 && (
        <Notice tone="warning">
          {plural(missing, 'balance')} found no account here. Choose one for each, or go back and
          add the chart of accounts.
        </Notice>
      )}
      {other > 0 && (
        <Notice tone="warning">
          {plural(other, 'balance')} would go to an account of the same number and another name.
          Check the choice.
        </Notice>
      )}
      {entry.errors.map((error) => (
        <Notice key={error} tone="warning">
          {error}
        </Notice>
      ))}
      <div className="overflow-x-auto rounded-lg border bg-card">
        <table className="w-full [&_td]:h-9 [&_td]:px-3 [&_th]:h-9 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
          <thead>
            <tr className="border-b text-left">
              <th>In the old books</th>
              <th>Here</th>
              <th className={amounts}>Debit</th>
              <th className={amounts}>Credit</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {lines.map((line, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: an account may stand there twice, and the lines keep their order.
              <tr key={index}>
                <td>{[line.account_code, line.account_name].filter(Boolean).join(' ')}</td>
                <td className="w-64">
                  {line.isMissing || line.isOther || line.account_id ? (
                    <AccountPicker
                      aria-label={`Account for ${line.account_name}`}
                      accounts={accounts}
                      value={line.account_id ?? line.account?.id ?? null}
                      onValueChange={(id) => onChoose(index, id)}
                    />
                  ) : (
                    <span className="text-muted-foreground">
                      {[line.account?.code, line.account?.name].filter(Boolean).join(' ')}
                    </span>
                  )}
                </td>
                <td className={amounts}>{line.debit > 0 && money(line.debit)}</td>
                <td className={amounts}>{line.credit > 0 && money(line.credit)}</td>
              </tr>
            ))}
          </tbody>
          <tfoot>
            <tr className="border-t font-medium">
              <td colSpan={2}>Total</td>
              <td className={amounts}>{money(entry.totalDebit)}</td>
              <td className={amounts}>{money(entry.totalCredit)}</td>
            </tr>
          </tfoot>
        </table>
      </div>
    </section>
  )
}
