import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useFormValues } from '#core/ui/useFormValues.ts'
import {
  type AccountType,
  accountTypes,
  descendantsOf,
  type LedgerAccount,
  nextAccountCode,
  normalizeAccountCodeSettings,
  subTypes,
} from '#lib/ledger/accounts.ts'
import { readObject } from '#lib/read.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { accounts as records } from './accounts.ts'
import { accountTypeLooks } from './accountTypeLooks.ts'
import { useChartOfAccounts } from './useChartOfAccounts.ts'

/** What a new account starts with. */
export interface NewAccount {
  account_type: AccountType
  parent_account_id?: string | null
}

interface AccountDialogProps {
  account?: LedgerAccount
  start?: NewAccount
  onClose: () => void
}

const noParent = 'none'

/** Accounts whose lines belong to someone, by their detail. */
const controlTypes: Record<string, string> = { accounts_receivable: 'ar', accounts_payable: 'ap' }

export function AccountDialog({ account, start, onClose }: AccountDialogProps) {
  const { companyId, accounts, validateAccountDraft } = useChartOfAccounts()
  const company = useActiveCompany()
  const codes = normalizeAccountCodeSettings(readObject(company?.settings).account_codes)
  const firstType = (account?.account_type as AccountType) ?? start?.account_type ?? 'asset'
  const [values, set] = useFormValues({
    name: account?.name ?? '',
    account_type: firstType,
    code: account ? (account.code ?? '') : nextAccountCode(accounts, firstType, codes),
    sub_type: account?.sub_type ?? null,
    parent_account_id: account?.parent_account_id ?? start?.parent_account_id ?? null,
    description: account?.description ?? '',
    control_type: account?.control_type ?? null,
  })

  const control = values.control_type ?? controlTypes[values.sub_type ?? '']
  const below = account ? descendantsOf(accounts, account.id) : new Set<string>()
  const parents = accounts.filter(
    ({ id, account_type }) => account_type === values.account_type && !below.has(id),
  )

  const submit = async () => {
    const mistake = validateAccountDraft(values, account?.id)
    if (mistake) return mistake.startsWith('Account code') ? { code: mistake } : { name: mistake }
    await records.save(account, {
      ...values,
      company_id: companyId!,
      name: values.name.trim(),
      code: values.code.trim() || null,
      description: values.description.trim() || null,
      ...(!account && { position: accounts.length }),
    })
  }

  return (
    <FormDialog
      title={account ? 'Edit account' : 'New account'}
      submitLabel={account ? 'Save' : 'Create account'}
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input value={values.name} onValueChange={(name) => set({ name })} />
      </Field>
      <Field label="Type">
        <Select
          value={values.account_type}
          options={accountTypes.map((value) => ({ value, label: accountTypeLooks[value].label }))}
          onValueChange={(account_type) =>
            set({
              account_type,
              sub_type: null,
              control_type: null,
              parent_account_id: null,
              ...(!account && { code: nextAccountCode(accounts, account_type, codes) }),
            })
          }
        />
      </Field>
      <Field label="Detail">
        <Select
          value={values.sub_type}
          placeholder="None"
          options={Object.entries(subTypes[values.account_type]).map(([value, label]) => ({
            value,
            label,
          }))}
          onValueChange={(sub_type) =>
            set({ sub_type, control_type: sub_type ? (controlTypes[sub_type] ?? null) : null })
          }
        />
      </Field>
      <Field label="Code" name="code" optional>
        <Input value={values.code} onValueChange={(code) => set({ code })} />
      </Field>
      <Field label="Part of">
        <Combobox
          value={values.parent_account_id ?? noParent}
          options={[
            { value: noParent, text: 'No other account' },
            ...parents.map(({ id, code, name }) => ({
              value: id,
              text: [code, name].filter(Boolean).join(' '),
            })),
          ]}
          onValueChange={(id) => set({ parent_account_id: id === noParent ? null : id })}
        />
      </Field>
      {control && (
        <div className="col-span-2">
          <Checkbox
            label="Entries on this account name a contact"
            description="So that the books always say who owes or is owed what."
            checked={Boolean(values.control_type)}
            onCheckedChange={(isOn) => set({ control_type: isOn ? control : null })}
          />
        </div>
      )}
      <Field label="Description" optional className="col-span-2">
        <Textarea
          value={values.description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
