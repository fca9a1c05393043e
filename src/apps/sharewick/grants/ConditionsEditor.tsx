import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import type { GrantCondition } from '#lib/notes/grantTerms.ts'
import { clamp, numberText, toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { optionsOf } from '../parts/optionsOf.ts'
import { conditionCoverage, conditionStatuses, newCondition } from './conditions.ts'

interface ConditionsEditorProps {
  conditions: GrantCondition[] | undefined
  onChange: (conditions: GrantCondition[]) => void
}

/** Goals that earn a part of the grant. The shares of a condition vest on the day it is met. */
export function ConditionsEditor({ conditions = [], onChange }: ConditionsEditorProps) {
  const { format } = useEquity()
  const coverage = conditionCoverage(conditions, format.formatNumber)
  const change = (id: string, values: Partial<GrantCondition>) =>
    onChange(conditions.map((each) => (each.id === id ? { ...each, ...values } : each)))

  const decide = (condition: GrantCondition, status: GrantCondition['status']) =>
    change(condition.id, {
      status,
      resolved: status === 'pending' ? undefined : (condition.resolved ?? localToday()),
    })

  return (
    <div className="flex flex-col gap-2">
      {conditions.map((condition, i) => (
        <fieldset key={condition.id} className="flex items-center gap-2">
          <legend className="sr-only">Condition {i + 1}</legend>
          <Input
            aria-label="What has to be reached"
            placeholder="What has to be reached"
            className="min-w-0 flex-1"
            value={condition.label}
            onValueChange={(label) => change(condition.id, { label })}
          />
          <NumericInput
            aria-label="Part of the grant in percent"
            noFormat
            suffix="%"
            className="w-20"
            value={numberText(condition.sharesPct)}
            onChange={(text) =>
              change(condition.id, {
                sharesPct: text ? clamp(toNumber(text), 0, 100) : undefined,
              })
            }
          />
          <Select
            aria-label="Status"
            className="w-28"
            options={optionsOf(conditionStatuses)}
            value={condition.status}
            onValueChange={(status) => decide(condition, status)}
          />
          {condition.status !== 'pending' && (
            <DatePicker
              aria-label="Decided on"
              className="w-36"
              value={condition.resolved ?? null}
              onValueChange={(day) => change(condition.id, { resolved: day ?? undefined })}
            />
          )}
          <IconButton
            icon={X}
            label="Remove condition"
            size="icon-sm"
            onClick={() => onChange(conditions.filter(({ id }) => id !== condition.id))}
          />
        </fieldset>
      ))}
      <div className="flex items-center gap-3">
        <Button
          variant="outline"
          size="sm"
          onClick={() => onChange([...conditions, newCondition()])}
        >
          <Plus aria-hidden />
          Add condition
        </Button>
        {coverage && (
          <p
            role="status"
            className={cn('text-xs', coverage.isTooMuch ? 'text-warning' : 'text-muted-foreground')}
          >
            {coverage.text}
          </p>
        )}
      </div>
    </div>
  )
}
