import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { AccountPicker } from '../accounts/AccountPicker.tsx'
import { accounts } from '../accounts/accounts.ts'

interface AccountChoiceProps {
  label: string
  /** The account's id, or empty. */
  value: string
  onChange: (id: string) => void
}

/** Any of the company's active accounts. */
export function AccountChoice({ label, value, onChange }: AccountChoiceProps) {
  const { companyId } = useCompanyContext()
  const { rows } = accounts.useList(companyId)
  return (
    <AccountPicker
      aria-label={label}
      accounts={rows.filter(({ is_active }) => is_active)}
      value={value || null}
      onValueChange={(id) => onChange(id ?? '')}
    />
  )
}
