import { useMemo } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { companies as register } from '../network/companyRegister.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'

interface CompanyChoiceProps {
  value: string
  onChange: (companyId: string) => void
  placeholder?: string
  /** Only those that are there, to look for one. */
  isSearch?: boolean
}

/** One of a fund's thousands of companies, or a new one by its name. */
export function CompanyChoice({ value, onChange, placeholder, isSearch }: CompanyChoiceProps) {
  const { companies, workspaceId = '' } = useDealFlowState()
  const add = async (name: string) => {
    const { id } = (await register.records.add({ workspace_id: workspaceId, name } as never)) as {
      id: string
    }
    onChange(id)
  }
  const options = useMemo(
    () => [
      { value: '', text: 'None' },
      ...companies.map(({ id, name, hq }) => ({ value: id, text: name, detail: hq })),
    ],
    [companies],
  )
  return (
    <Combobox
      options={options}
      most={100}
      placeholder={placeholder}
      value={value || null}
      onValueChange={onChange}
      onAdd={isSearch ? undefined : add}
    />
  )
}
