import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { type BankAccountInput, validateBankAccount } from '#lib/banking/bankAccounts.ts'
import { amountOf } from '#lib/banking/issue.ts'
import { exactSum, toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { bankAccounts as records } from '../../trade/choices.ts'

/** What a payment file asks for beside the account's name and number. */
interface BankAccountDetails extends BankAccountInput {
  institution_name?: string | null
  account_number?: string | null
  iban?: string | null
  bic?: string | null
  routing_number?: string | null
}

const filled = (text: string | null | undefined) => text?.trim() || null

const storable = (input: BankAccountDetails) => ({
  account_name: input.account_name!.trim(),
  account_id: input.account_id!,
  currency: (input.currency ?? 'USD').trim().toUpperCase(),
  account_number_masked: filled(input.account_number_masked),
  institution_name: filled(input.institution_name),
  account_number: filled(input.account_number),
  iban: filled(input.iban),
  bic: filled(input.bic),
  routing_number: filled(input.routing_number),
})

/** The company's bank accounts, each with its ledger account, and what they hold. */
export function useBankAccounts() {
  const { companyId } = useCompanyContext()
  const { rows, isLoading, query } = records.useList(companyId)
  const chart = accounts.useList(companyId).rows
  const bankAccounts = useMemo(
    () =>
      rows.map((row) => {
        const ledger = chart.find(({ id }) => id === row.account_id)
        return {
          ...row,
          ledger_account_name: ledger?.name ?? null,
          ledger_account_code: ledger?.code ?? null,
        }
      }),
    [rows, chart],
  )
  const balancesByCurrency = useMemo(
    () =>
      [...Map.groupBy(rows, ({ currency }) => currency)].map(([currency, held]) => ({
        currency,
        balance: exactSum(held.map(({ balance }) => toNumber(balance))),
      })),
    [rows],
  )
  const check = (input: BankAccountDetails, editedId?: string) => {
    const issues = validateBankAccount(input, rows, editedId)
    if (issues.length > 0) throw new Error(issues.map(({ message }) => message).join('; '))
  }

  return {
    bankAccounts,
    isLoading,
    isError: query.error !== null,
    error: query.error,
    refetch: query.refetch,
    query,
    totalBalance: exactSum(rows.map(({ balance }) => toNumber(balance))),
    balancesByCurrency,
    createBankAccount: async (input: BankAccountDetails) => {
      if (!companyId) throw new Error('No company')
      check(input)
      const balance = amountOf(input.balance) ?? 0
      const added = await records.add({ company_id: companyId, ...storable(input), balance })
      financeToast.created('Bank account')
      return added
    },
    updateBankAccount: async (id: string, input: BankAccountDetails) => {
      check(input, id)
      await records.update({ id, ...storable(input) })
      financeToast.updated('Bank account')
    },
    setActive: (id: string, is_active: boolean) => records.update({ id, is_active }),
    updateBalance: ({ id, balance }: { id: string; balance: number }) =>
      write({
        run: async () => {
          const rows = dataOf(
            await supabase
              .from('ledgra_bank_accounts')
              .update({ balance })
              .eq('id', id)
              .select('id'),
          )
          if (!rows?.length) throw new Error('The balance wasn’t saved.')
        },
        changes: ['ledgra_bank_accounts'],
        success: 'Balance updated',
        failure: false,
      }),
  }
}

export type BankAccount = ReturnType<typeof useBankAccounts>['bankAccounts'][number]
