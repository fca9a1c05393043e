import type { Row } from '#core/data/client.ts'
import { Select } from '#core/ui/Select.tsx'
import { bankAccounts } from './choices.ts'

type BankAccount = Row<'ledgra_bank_accounts'>

/** The bank accounts that money can leave from. */
export const usePayingBanks = (companyId: string | null): BankAccount[] =>
  bankAccounts.useList(companyId).rows.filter(({ is_active }) => is_active)

/** The account that is offered first: one in the currency that is paid. */
export const usualBank = (
  banks: readonly BankAccount[],
  currency: string,
): BankAccount | undefined => banks.find((bank) => bank.currency === currency) ?? banks[0]

interface PayFromSelectProps {
  banks: readonly BankAccount[]
  value: string | null | undefined
  onValueChange: (id: string) => void
}

/** Its accounts come from outside: a choice that fills itself in a dialog would count as the user's. */
export const PayFromSelect = ({ banks, value, onValueChange }: PayFromSelectProps) => (
  <Select
    value={value ?? null}
    placeholder="No bank account yet"
    disabled={banks.length === 0}
    options={banks.map(({ id, account_name }) => ({ value: id, label: account_name }))}
    onValueChange={onValueChange}
  />
)
