import { useMemo } from 'react'
import type { PostingLine } from '#lib/expenses/expensePosting.ts'
import { defaultAccountSlots } from '#lib/ledger/defaultAccounts.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { accounts } from '../ledger/accounts/accounts.ts'

/** The accounts that expenses and their repayment use where nothing names another. */
export function useExpenseAccounts() {
  const { companyId } = useCompanyContext()
  const settings = readObject(useActiveCompany()?.settings)
  const { rows } = accounts.useList(companyId)
  const chosen = readObject(settings.default_accounts)
  const forPurpose = (key: string) => {
    const code = defaultAccountSlots.find((slot) => slot.key === key)?.code
    const id = readFilled(chosen[key])
    return rows.find((account) => account.id === id) ?? rows.find((each) => each.code === code)
  }
  const categories = useMemo(
    () => rows.filter(({ is_active, account_type }) => is_active && account_type === 'expense'),
    [rows],
  )
  return {
    /** What can be bought. */
    categories,
    byId: (id: string | null | undefined) => rows.find((account) => account.id === id),
    inputVat: forPurpose('input_tax'),
    reimbursements: forPurpose('employee_reimbursements'),
  }
}

interface PostingPreviewProps {
  title: string
  lines: readonly PostingLine[]
  currency: string
}

/** What a step will write into the ledger, before it is taken. */
export function PostingPreview({ title, lines, currency }: PostingPreviewProps) {
  const formats = useFinanceFormats()
  const { byId } = useExpenseAccounts()
  const money = (amount: number) => (amount > 0 ? formats.money(amount, currency) : '')
  if (lines.length === 0) return null
  return (
    <section className="shrink-0 rounded-lg border bg-card">
      <h3 className="border-b px-3 py-2 font-semibold">{title}</h3>
      <table className="w-full [&_td]:h-9 [&_td]:px-3">
        <thead className="sr-only">
          <tr>
            <th>Account</th>
            <th>Debit</th>
            <th>Credit</th>
          </tr>
        </thead>
        <tbody className="divide-y">
          {lines.map((line) => {
            const account = byId(line.account_id)
            return (
              <tr key={`${line.account_id} ${line.description}`}>
                <td title={line.description} className={line.credit > 0 ? 'pl-8!' : undefined}>
                  {[account?.code, account?.name].filter(Boolean).join(' ')}
                </td>
                <td className="text-right tabular-nums">{money(line.debit)}</td>
                <td className="text-right tabular-nums">{money(line.credit)}</td>
              </tr>
            )
          })}
        </tbody>
      </table>
    </section>
  )
}
