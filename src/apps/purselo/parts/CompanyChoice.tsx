import { useMemo } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'

interface CompanyChoiceProps {
  value: string
  onChange: (companyId: string) => void
  placeholder?: string
}

/** One of a fund's thousands of companies. */
export function CompanyChoice({ value, onChange, placeholder }: CompanyChoiceProps) {
  const { companies } = useDealFlowState()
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
    />
  )
}
