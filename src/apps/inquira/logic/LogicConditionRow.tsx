import { GripVertical, X } from 'lucide-react'
import { useId } from 'react'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { readDay } from '#lib/day.ts'
import type { LogicCondition } from '#lib/forms/logic.ts'
import { CompactSelect } from './CompactSelect.tsx'

/** How an answer is compared. The two last ones need nothing to compare it with. */
export const operators = [
  { value: 'equals', label: 'is' },
  { value: 'not_equals', label: 'is not' },
  { value: 'contains', label: 'contains' },
  { value: 'not_contains', label: 'doesn’t contain' },
  { value: 'starts_with', label: 'begins with' },
  { value: 'ends_with', label: 'ends with' },
  { value: 'greater_than', label: 'is more than' },
  { value: 'greater_equal', label: 'is at least' },
  { value: 'less_than', label: 'is less than' },
  { value: 'less_equal', label: 'is at most' },
  { value: 'before', label: 'is before' },
  { value: 'after', label: 'is after' },
  { value: 'is_empty', label: 'is empty' },
  { value: 'is_not_empty', label: 'is not empty' },
] as const

const needsNoValue = (operator: string) => ['is_empty', 'is_not_empty'].includes(operator)

const byWords = ['contains', 'not_contains', 'starts_with', 'ends_with']

interface ConditionValueProps {
  condition: LogicCondition
  type: string | undefined
  /** Names the choices that the question has. */
  list: string
  onChange: (value: string) => void
}

/** What an answer is compared with. Answers hold plain numbers and days, however somebody here writes them. */
function ConditionValue({ condition, type = '', list, onChange }: ConditionValueProps) {
  const { operator, value } = condition
  const look = 'h-7 w-auto min-w-24 text-xs'
  if (type === 'date' && !byWords.includes(operator)) {
    return (
      <DatePicker
        aria-label="Value"
        value={readDay(value) ?? null}
        onValueChange={(day) => onChange(day ?? '')}
        className="min-w-36 flex-[1_1_6rem]"
      />
    )
  }
  if (['number', 'rating', 'scale', 'nps'].includes(type) && !byWords.includes(operator)) {
    return (
      <NumericInput
        aria-label="Value"
        step="any"
        allowNegative
        value={value}
        onChange={onChange}
        className={look}
      />
    )
  }
  return (
    <Input
      aria-label="Value"
      placeholder="value"
      list={list}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      className={cn(look, 'flex-[1_1_6rem]')}
    />
  )
}

interface LogicConditionRowProps {
  condition: LogicCondition
  questions: readonly { id: string; type: string; title: string; choices: readonly string[] }[]
  onUpdate: (condition: LogicCondition) => void
  onRemove: () => void
  showLogicJoin: boolean
  matchType: string
}

/** One condition of a rule: which question, how it is compared, and with what. */
export function LogicConditionRow(props: LogicConditionRowProps) {
  const { condition, questions, onUpdate, onRemove, showLogicJoin, matchType } = props
  const list = useId()
  const chosen = questions.find(({ id }) => id === condition.questionId)
  const choices = chosen?.choices ?? []
  // Otherwise the list would show its first question as if the condition meant that.
  const gone = chosen ? [] : [{ value: condition.questionId, label: 'Deleted question' }]
  return (
    <div className="group/condition">
      {showLogicJoin && (
        <div className="my-1.5 flex items-center gap-2 text-muted-foreground text-xs before:h-px before:w-6 before:bg-border after:h-px after:flex-1 after:bg-border">
          {matchType === 'all' ? 'AND' : 'OR'}
        </div>
      )}
      <div className="flex flex-wrap items-center gap-1.5">
        <GripVertical aria-hidden className="size-3.5 text-muted-foreground" />
        <span className="font-medium text-xs">IF</span>
        <CompactSelect
          label="Question"
          value={condition.questionId}
          options={[...gone, ...questions.map(({ id, title }) => ({ value: id, label: title }))]}
          onChange={(questionId) => onUpdate({ ...condition, questionId })}
          className="max-w-64 flex-[2_1_8rem]"
        />
        <CompactSelect
          label="Comparison"
          value={condition.operator}
          options={operators}
          onChange={(operator) => onUpdate({ ...condition, operator })}
        />
        {!needsNoValue(condition.operator) && (
          <ConditionValue
            condition={condition}
            type={chosen?.type}
            list={list}
            onChange={(value) => onUpdate({ ...condition, value })}
          />
        )}
        <datalist id={list}>
          {[...new Set(choices)].map((choice) => (
            <option key={choice} value={choice} />
          ))}
        </datalist>
        <IconButton
          icon={X}
          size="icon-sm"
          label="Remove condition"
          onClick={onRemove}
          className="not-group-hover/condition:out-of-sight"
        />
      </div>
    </div>
  )
}
