import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { GrantBudgetPolicy, SubBudget } from '#lib/grants/budget.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFields } from '../parts/useFields.ts'
import { PercentInput } from './PercentInput.tsx'
import { useCefConfig } from './useCefConfig.ts'

const monthNames = Array.from({ length: 12 }, (_, i) =>
  new Intl.DateTimeFormat('en', { month: 'long', timeZone: 'UTC' }).format(Date.UTC(2027, i)),
)

/** The board's yearly ceiling on grants and how it is divided. */
export function BudgetPolicyForm({ onDone }: { onDone: () => void }) {
  const { companyId } = useEquity()
  const { cef, saveCef } = useCefConfig(companyId)
  const [policy, set] = useFields<GrantBudgetPolicy>({ ...cef, enabled: true })
  const { subBudgets } = policy
  const setPart = (i: number, change: Partial<SubBudget>) =>
    set({ subBudgets: subBudgets.map((part, at) => (at === i ? { ...part, ...change } : part)) })
  const total = sum(subBudgets.map(({ pct }) => pct))

  const save = async () => {
    await saveCef(policy)
    onDone()
  }

  return (
    <Form onSubmit={save} className="flex-1">
      <DialogBody>
        <Checkbox
          label="Limit what is granted in a year"
          checked={policy.enabled}
          onCheckedChange={(enabled) => set({ enabled })}
        />
        <div className="grid grid-cols-2 gap-4">
          <Field label="Yearly ceiling" help="Of the reserve that the year opens with.">
            <PercentInput
              value={policy.annualCeilingPct}
              onChange={(annualCeilingPct) => set({ annualCeilingPct })}
            />
          </Field>
          <Field label="The fiscal year starts in">
            <Select
              options={monthNames.map((label, i) => ({ value: String(i + 1), label }))}
              value={String(policy.fiscalYearStartMonth)}
              onValueChange={(month) => set({ fiscalYearStartMonth: Number(month) })}
            />
          </Field>
          <Field label="The reserve" className="col-span-2">
            <Select
              options={[
                { value: 'fixed', label: 'Stays as approved' },
                { value: 'evergreen', label: 'Is refilled every year' },
              ]}
              value={policy.refreshMode}
              onValueChange={(refreshMode) => set({ refreshMode })}
            />
          </Field>
        </div>
        <fieldset className="flex flex-col gap-2">
          <legend className="mb-1.5 font-medium text-sm">Parts of the yearly budget</legend>
          {subBudgets.map((part, i) => (
            <div key={part.id} className="flex items-center gap-2">
              <Input
                aria-label="Name of the part"
                className="flex-1"
                value={part.label}
                onValueChange={(label) => setPart(i, { label })}
              />
              <PercentInput
                aria-label={`Percent for ${part.label || 'this part'}`}
                className="w-24"
                value={part.pct}
                onChange={(pct) => setPart(i, { pct })}
              />
              <IconButton
                icon={X}
                size="icon-sm"
                label={`Remove ${part.label || 'this part'}`}
                onClick={() => set({ subBudgets: subBudgets.filter((_, at) => at !== i) })}
              />
            </div>
          ))}
          <div className="flex items-center gap-3">
            <Button
              variant="outline"
              size="sm"
              onClick={() =>
                set({ subBudgets: [...subBudgets, { id: crypto.randomUUID(), label: '', pct: 0 }] })
              }
            >
              <Plus aria-hidden />
              Add part
            </Button>
            <span className={cn('text-xs', total > 100 ? 'text-warning' : 'text-muted-foreground')}>
              {total}% of the budget
            </span>
          </div>
        </fieldset>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onDone}>
          Cancel
        </Button>
        <Button type="submit">Save policy</Button>
      </DialogFooter>
    </Form>
  )
}
