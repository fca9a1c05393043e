/*
 * Edits one condition of a rule as a row of field, comparison and value. It keeps no state: each
 * change produces a whole new condition for onChange, and the parent must hand that back for the
 * row to show it. The kind of the chosen field decides which comparisons are offered and whether
 * the value is picked from a list, typed as a number or typed as text.
 */
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { dealLabels } from '#lib/deals/board.ts'
import { priorities } from '#lib/deals/deal.ts'
import {
  conditionFields,
  hasNoValue,
  operatorsOf,
  operatorText,
  type RuleCondition,
} from '#lib/deals/rules.ts'
import { capitalize } from '#lib/text.ts'
import { useCrm } from '../../records/crm.ts'

interface ConditionFieldsProps {
  condition: RuleCondition
  onChange: (condition: RuleCondition) => void
}

/** "Value, greater than, 50,000 USD" */
export function ConditionFields({ condition, onChange }: ConditionFieldsProps) {
  const { allStages, settings } = useCrm()
  // A condition without a currency is shown in that of the workspace. This default is not written
  // back until an amount or a currency is entered.
  const { field, operator, value, currency = settings.currency } = condition
  // A field that conditionFields does not know is treated as text, so an unfamiliar condition
  // still gets comparisons and an input.
  const kind = conditionFields.find((each) => each.value === field)?.kind ?? 'text'
  // Keeps everything that is not named in the change. Switching the comparison therefore leaves
  // the value in place, even when the new comparison hides its input.
  const set = (change: Partial<RuleCondition>) => onChange({ ...condition, ...change })
  const choose = (next: string) => {
    const chosen = conditionFields.find((each) => each.value === next)!
    // Another field may not share the old comparison or value, so both start afresh, with the
    // first comparison of the new kind. The condition is built anew rather than spread, which
    // drops the currency unless the new field is the deal value.
    onChange({
      field: next,
      operator: operatorsOf[chosen.kind][0]!,
      value: '',
      ...(next === 'value' && { currency }),
    })
  }
  // Stages are offered and stored by name, not by id. The Set removes repeated names, which would
  // otherwise appear as several options with the same value. Text and number fields have no list
  // and leave this undefined.
  const options =
    kind === 'priority'
      ? priorities.map((each) => ({ value: each as string, label: capitalize(each) }))
      : kind === 'stage'
        ? [...new Set(allStages.map(({ name }) => name))].map((name) => ({
            value: name,
            label: name,
          }))
        : kind === 'labels'
          ? dealLabels.map(({ key, label }) => ({ value: key as string, label }))
          : undefined
  // The value input is left out for comparisons that need none. For an amount, each change of the
  // number also stores the currency on display: 50000 typed under the default USD saves both, so a
  // later change of the workspace currency does not alter the condition. Other numbers carry a
  // percent sign.
  return (
    <span className="flex min-w-0 flex-1 flex-wrap items-center gap-2">
      <Select
        aria-label="Field"
        className="w-32"
        value={field}
        onValueChange={choose}
        options={conditionFields.map((each) => ({ value: each.value, label: each.label }))}
      />
      <Select
        aria-label="Comparison"
        className="w-36"
        value={operator}
        onValueChange={(next) => set({ operator: next })}
        options={operatorsOf[kind].map((each) => ({ value: each, label: operatorText(each) }))}
      />
      {!hasNoValue(operator) &&
        (options ? (
          <Select
            aria-label="Value"
            className="min-w-28 flex-1"
            placeholder="Choose…"
            value={value || null}
            onValueChange={(next) => set({ value: next })}
            options={options}
          />
        ) : kind === 'number' ? (
          <NumericInput
            className="min-w-28 flex-1"
            currency={field === 'value' ? currency : undefined}
            value={value}
            onChange={(next) => set({ value: next, ...(field === 'value' && { currency }) })}
            suffix={
              field === 'value' ? (
                <CurrencyPicker
                  variant="adornment"
                  value={currency}
                  onChange={(next) => set({ currency: next })}
                />
              ) : (
                '%'
              )
            }
          />
        ) : (
          <Input
            aria-label="Value"
            className="min-w-28 flex-1"
            value={value}
            onValueChange={(next) => set({ value: next })}
          />
        ))}
    </span>
  )
}
