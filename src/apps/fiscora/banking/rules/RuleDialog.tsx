import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type BankRule,
  type BankRuleInput,
  isPattern,
  matchesBankRule,
  type RuleCondition,
  ruleFields,
  ruleOperators,
  validateBankRule,
} from '#lib/banking/bankRules.ts'
import { toNumber } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { BankAccountSelect } from '../accounts/BankAccountSelect.tsx'
import { tellFailure } from '../tellFailure.ts'
import { ClassifyFields } from '../transactions/ClassifyFields.tsx'
import { applyRuleToSimilar, createRule, openLines, updateRule } from './bankRules.ts'

const blank: BankRuleInput = {
  name: '',
  priority: 100,
  is_active: true,
  bank_account_id: null,
  conditions: [{ field: 'description', op: 'contains', value: '', case_sensitive: false }],
  actions: {},
  auto_create_journal: false,
  description: null,
}

interface RuleDialogProps {
  /** The rule that is changed. */
  rule?: BankRule
  /** What a new one begins with. */
  input?: BankRuleInput
  /** A rule made from a line can be applied to those like it at once. */
  offersSimilar?: boolean
  onClose: () => void
}

const kindOf = (field: string) => ruleFields.find(({ key }) => key === field)?.kind ?? 'text'

/** What a rule looks for, and what it does with the lines that it finds. */
export function RuleDialog({ rule, input = blank, offersSimilar, onClose }: RuleDialogProps) {
  const { companyId } = useCompanyContext()
  const [values, setValues] = useState<BankRuleInput>(rule ?? input)
  const [appliesNow, setAppliesNow] = useState(Boolean(offersSimilar))
  const set = (change: Partial<BankRuleInput>) => setValues((now) => ({ ...now, ...change }))
  const setCondition = (at: number, change: Partial<RuleCondition>) =>
    set({
      conditions: values.conditions.map((each, i) => (i === at ? { ...each, ...change } : each)),
    })

  const sought = useDeferredValue(JSON.stringify([values.conditions, values.bank_account_id]))
  const isWhole = values.conditions.every(({ op, value, value2 }) =>
    [value, ...(op === 'between' ? [value2] : [])].every((each) => (each ?? '') !== ''),
  )
  // Read once, and not with each letter that is typed.
  const open = useQuery(openLines(companyId)).data
  const similar = useMemo(() => {
    const [conditions, bank_account_id] = JSON.parse(sought)
    return open?.filter((line) => matchesBankRule({ conditions, bank_account_id }, line))
  }, [open, sought])
  const count = isWhole ? similar?.length : undefined

  const submit = async () => {
    const mistake = validateBankRule(values)
    const unreadable = values.conditions.find(
      ({ op, value }) => op === 'regex' && !isPattern(String(value)),
    )
    if (!values.name.trim()) return { name: mistake! }
    if (mistake && isWhole && !values.actions.contra_account_id) {
      return { contra_account_id: mistake }
    }
    if (mistake) throw new Error(mistake)
    if (unreadable) throw new Error(`“${unreadable.value}” is no pattern that can be read.`)
    const { name, priority, is_active, bank_account_id, conditions, actions } = values
    const { auto_create_journal, description } = values
    const kept = {
      ...{ name, priority, is_active, bank_account_id, conditions, actions },
      ...{ auto_create_journal, description },
    }
    const saved = rule ? await updateRule(rule.id, kept) : await createRule(companyId, kept)
    if (offersSimilar && appliesNow && similar?.length) {
      // The rule is saved. Kept open, the form would save it a second time.
      await applyRuleToSimilar(saved, similar).catch(tellFailure)
    }
  }

  return (
    <FormDialog
      title={rule ? 'Edit rule' : 'New rule'}
      submitLabel="Save rule"
      size="lg"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input
          value={values.name}
          placeholder="e.g. Office rent"
          onValueChange={(name) => set({ name })}
        />
      </Field>
      <Field label="Priority" help="Where several rules fit, the lowest number decides.">
        <NumericInput
          value={String(values.priority)}
          step="1"
          onChange={(text) => set({ priority: Math.round(toNumber(text)) })}
        />
      </Field>
      <section className="col-span-2 flex flex-col gap-2">
        <div className="flex items-baseline justify-between">
          <h3 className="font-medium">When all of this holds</h3>
          <span aria-live="polite" className="text-muted-foreground text-xs">
            {count !== undefined && `Fits ${plural(count, 'open line')}`}
          </span>
        </div>
        {values.conditions.map((condition, i) => (
          <ConditionRow
            // biome-ignore lint/suspicious/noArrayIndexKey: conditions have no other name.
            key={i}
            condition={condition}
            onChange={(change) => setCondition(i, change)}
            onRemove={
              values.conditions.length > 1
                ? () => set({ conditions: values.conditions.filter((_, at) => at !== i) })
                : undefined
            }
          />
        ))}
        <Button
          variant="ghost"
          size="sm"
          className="self-start"
          onClick={() => set({ conditions: [...values.conditions, blank.conditions[0]!] })}
        >
          <Plus aria-hidden />
          Add a condition
        </Button>
      </section>
      <h3 className="col-span-2 font-medium">Post the line to</h3>
      <ClassifyFields
        values={{
          contra_account_id: values.actions.contra_account_id ?? '',
          contact_id: values.actions.contact_id ?? '',
          tax_rate_id: values.actions.tax_rate_id ?? '',
          notes: values.actions.notes ?? '',
        }}
        onChange={(change) =>
          set({
            actions: {
              ...values.actions,
              ...Object.fromEntries(
                Object.entries(change).map(([key, value]) => [key, value || null]),
              ),
            },
          })
        }
      />
      <Checkbox
        label="Post by itself"
        description="Otherwise the lines wait, ready to post."
        checked={values.auto_create_journal}
        onCheckedChange={(auto_create_journal) => set({ auto_create_journal })}
      />
      {offersSimilar ? (
        <Checkbox
          label={count ? `Apply it to ${plural(count, 'line')} now` : 'Apply it to lines like this'}
          description="Those that nobody has decided about yet."
          disabled={!count}
          checked={appliesNow && Boolean(count)}
          onCheckedChange={setAppliesNow}
        />
      ) : (
        <Checkbox
          label="Active"
          description="Looks at new lines whenever the rules run."
          checked={values.is_active}
          onCheckedChange={(is_active) => set({ is_active })}
        />
      )}
    </FormDialog>
  )
}

interface ConditionRowProps {
  condition: RuleCondition
  onChange: (change: Partial<RuleCondition>) => void
  onRemove?: () => void
}

function ConditionRow({ condition, onChange, onRemove }: ConditionRowProps) {
  const { field, op } = condition
  const kind = kindOf(field)
  const isChoice = field === 'txn_type' || field === 'bank_account_id'
  const operators = Object.entries(ruleOperators[kind])
    .filter(([value]) => !isChoice || value === 'equals' || value === 'not_equals')
    .map(([value, label]) => ({ value, label }))
  const changeField = (next: string) =>
    onChange({
      field: next,
      op:
        kindOf(next) === 'text' && !['txn_type', 'bank_account_id'].includes(next)
          ? 'contains'
          : 'equals',
      value: next === 'txn_type' ? 'debit' : '',
      value2: undefined,
    })
  return (
    <div className="flex items-start gap-2">
      <Select
        aria-label="Field"
        className="w-36 shrink-0"
        options={ruleFields.map(({ key, label }) => ({ value: key as string, label }))}
        value={field}
        onValueChange={changeField}
      />
      <Select
        aria-label="Comparison"
        className="w-40 shrink-0"
        options={operators}
        value={op}
        onValueChange={(next) => onChange({ op: next })}
      />
      <div className="flex min-w-0 flex-1 items-center gap-2">
        <ConditionValue
          condition={condition}
          label="Value"
          value={condition.value}
          onChange={(value) => onChange({ value })}
        />
        {op === 'between' && (
          <>
            <span className="text-muted-foreground">and</span>
            <ConditionValue
              condition={condition}
              label="Other value"
              value={condition.value2}
              onChange={(value2) => onChange({ value2 })}
            />
          </>
        )}
      </div>
      {onRemove && <IconButton icon={Trash2} label="Remove condition" onClick={onRemove} />}
    </div>
  )
}

interface ConditionValueProps {
  condition: RuleCondition
  label: string
  value: RuleCondition['value']
  onChange: (value: string) => void
}

function ConditionValue({ condition, label, value, onChange }: ConditionValueProps) {
  const { currency } = useFinanceFormats()
  const text = String(value ?? '')
  if (condition.field === 'txn_type') {
    return (
      <Select
        aria-label={label}
        options={[
          { value: 'debit', label: 'Money out' },
          { value: 'credit', label: 'Money in' },
        ]}
        value={text as 'debit' | 'credit'}
        onValueChange={onChange}
      />
    )
  }
  if (condition.field === 'bank_account_id') {
    return <BankAccountSelect aria-label={label} value={text} onValueChange={onChange} />
  }
  const kind = kindOf(condition.field)
  if (kind === 'date') {
    return (
      <DatePicker
        aria-label={label}
        value={text || null}
        onValueChange={(day) => onChange(day ?? '')}
      />
    )
  }
  if (kind === 'number') {
    return (
      <NumericInput
        aria-label={label}
        value={text}
        currency={currency}
        prefix={currency}
        className="flex-1"
        onChange={onChange}
      />
    )
  }
  return <Input aria-label={label} value={text} onValueChange={onChange} />
}
