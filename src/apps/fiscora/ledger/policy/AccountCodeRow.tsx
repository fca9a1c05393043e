import type { ReactNode } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import type { AccountType } from '#lib/ledger/accounts.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { accounts } from '../accounts/accounts.ts'

interface AccountCodeRowProps {
  label: string
  help?: ReactNode
  types: readonly AccountType[]
  /** The account's code. */
  value: string
  onChange: (code: string) => void
}

/** An account that a setting names by its code. */
export function AccountCodeRow({ types, value, onChange, ...row }: AccountCodeRowProps) {
  const { companyId } = useCompanyContext()
  const { rows, isLoading } = accounts.useList(companyId)
  const options = rows
    .filter(({ code, is_active, account_type }) =>
      Boolean(code && is_active && types.some((type) => type === account_type)),
    )
    .map(({ code, name }) => ({ value: code!, text: `${code} ${name}` }))
  const isMissing = !isLoading && !options.some((option) => option.value === value)
  return (
    <Field
      layout="row"
      {...row}
      error={isMissing ? `No active account has the code ${value || '—'}.` : undefined}
    >
      <Combobox
        className="w-60"
        value={value}
        options={options}
        placeholder={value || 'Choose an account…'}
        onValueChange={onChange}
      />
    </Field>
  )
}
