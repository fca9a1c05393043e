import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { type Budget, budgets } from './budgets.ts'

interface BudgetDialogProps {
  companyId: string
  budget?: Budget
  onClose: () => void
  onAdded?: (id: string) => void
}

export function BudgetDialog({ companyId, budget, onClose, onAdded }: BudgetDialogProps) {
  const thisYear = new Date().getFullYear()
  const [name, setName] = useState(budget?.name ?? `Budget ${thisYear}`)
  const [year, setYear] = useState(String(budget?.fiscal_year ?? thisYear))
  const [isActive, setActive] = useState(budget?.is_active ?? true)
  const save = async () => {
    if (!name.trim()) return { name: 'Give the budget a name.' }
    const fiscal_year = Number(year)
    if (!(fiscal_year >= 1900 && fiscal_year <= 2999))
      return { year: 'Enter a year, such as 2027.' }
    const values = { name: name.trim(), fiscal_year, is_active: isActive }
    if (budget) await budgets.update({ id: budget.id, ...values })
    else onAdded?.((await budgets.add({ company_id: companyId, ...values })).id)
  }
  return (
    <FormDialog
      title={budget ? 'Edit budget' : 'New budget'}
      submitLabel={budget ? 'Save' : 'Create budget'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} maxLength={120} />
      </Field>
      <Field label="Year" name="year" help="From 1 January to 31 December.">
        <NumericInput value={year} onChange={setYear} noFormat />
      </Field>
      <Checkbox
        className="col-span-2"
        label="In use"
        description="Budgets in use come first where one is chosen."
        checked={isActive}
        onCheckedChange={setActive}
      />
    </FormDialog>
  )
}
