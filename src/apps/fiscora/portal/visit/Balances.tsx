import { Download } from 'lucide-react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import { writeCsv } from '#lib/csv.ts'
import { roundTo, sum } from '#lib/number.ts'
import { moneyOf, type PortalAnswer } from './portalAnswer.ts'

/** What an accountant comes for: the balance of every account. */
export function Balances({ answer }: { answer: PortalAnswer }) {
  const { company, balances, balance_day, balance_from } = answer
  const rows = balances ?? []
  const money = (amount: number) => (amount ? moneyOf(company)(amount, company.currency) : '')
  const total = (side: 'debit' | 'credit') => roundTo(sum(rows.map((row) => row[side])), 3)
  const download = () =>
    saveTextFile(
      `trial-balance-${balance_day ?? ''}.csv`,
      writeCsv([
        ['Account code', 'Account', 'Debit', 'Credit'],
        ...rows.map(({ code, name, debit, credit }) => [code, name, debit, credit]),
      ]),
    )
  return (
    <>
      <div>
        <h1 className="font-semibold text-xl">Trial balance</h1>
        {balance_day && balance_from && (
          <p className="text-muted-foreground">
            As of {writeDay(balance_day)}, with income and costs since {writeDay(balance_from)}
          </p>
        )}
      </div>
      <ScrollArea className="rounded-2xl border bg-card">
        <table className="w-full text-base [&_td]:px-4 [&_td]:py-2.5 [&_td:not(:first-child)]:text-right [&_td]:tabular-nums [&_th]:px-4 [&_th]:py-2.5 [&_th:not(:first-child)]:text-right [&_th]:text-left [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-sm">
          <thead>
            <tr className="border-b">
              <th>Account</th>
              <th>Debit</th>
              <th>Credit</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {rows.map(({ code, name, debit, credit }) => (
              <tr key={`${code} ${name}`}>
                <td>{[code, name].filter(Boolean).join(' ')}</td>
                <td>{money(debit)}</td>
                <td>{money(credit)}</td>
              </tr>
            ))}
          </tbody>
          <tfoot>
            <tr className="border-t font-semibold">
              <td>Total</td>
              <td>{money(total('debit'))}</td>
              <td>{money(total('credit'))}</td>
            </tr>
          </tfoot>
        </table>
      </ScrollArea>
      <OutsideButton onClick={download}>
        <Download aria-hidden className="size-5" />
        Download as CSV
      </OutsideButton>
    </>
  )
}
