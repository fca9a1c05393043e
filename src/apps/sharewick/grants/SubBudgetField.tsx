import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useGrantBook } from './useGrantBook.ts'

interface SubBudgetFieldProps {
  value: string | undefined
  onChange: (id: string | undefined) => void
}

/** The part of the year's budget that a grant draws on; companies without a policy are not asked. */
export function SubBudgetField({ value, onChange }: SubBudgetFieldProps) {
  const { format } = useEquity()
  const { policy, usage } = useGrantBook()
  if (!policy.enabled) return null
  const left = (id: string) =>
    usage.currentYear?.subBudgets.find((budget) => budget.id === id)?.remaining ?? 0
  return (
    <Field label="Budget" name="subBudgetId">
      <Select
        options={[
          { value: '', label: 'None in particular' },
          ...policy.subBudgets.map(({ id, label }) => ({
            value: id,
            label,
            detail: `${format.formatNumber(left(id))} left`,
          })),
        ]}
        value={value ?? ''}
        onValueChange={(id) => onChange(id || undefined)}
      />
    </Field>
  )
}
