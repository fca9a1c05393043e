import { Select } from '#core/ui/Select.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { bankAccounts } from '../../trade/choices.ts'

interface BankAccountSelectProps {
  value: string | null
  onValueChange: (id: string) => void
  disabled?: boolean
  'aria-label'?: string
}

/** One of the company's bank accounts, with its currency. */
export function BankAccountSelect({
  value,
  'aria-label': label = 'Bank account',
  ...select
}: BankAccountSelectProps) {
  const { companyId } = useCompanyContext()
  const { rows } = bankAccounts.useList(companyId)
  return (
    <Select
      {...select}
      aria-label={label}
      placeholder="Choose an account"
      value={value || null}
      options={rows
        .filter(({ id, is_active }) => is_active || id === value)
        .map(({ id, account_name, currency }) => ({
          value: id,
          label: account_name,
          detail: currency,
        }))}
    />
  )
}
