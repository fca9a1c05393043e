import { Trash2 } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { ValidationRule } from '#lib/databases/validation.ts'
import { readList, readText } from '#lib/read.ts'
import { ruleKinds } from './ruleKinds.ts'

interface ValidationRuleCardProps {
  rule: ValidationRule
  ruleType: string
  onChange: (changes: Partial<ValidationRule>) => void
  onRemove: () => void
}

const withValue = new Set([
  'min',
  'max',
  'minLength',
  'maxLength',
  'regex',
  'dateAfter',
  'dateBefore',
])

export function ValidationRuleCard({
  rule,
  ruleType,
  onChange,
  onRemove,
}: ValidationRuleCardProps) {
  const { label, description } = ruleKinds[ruleType] ?? { label: ruleType, description: '' }
  const isDate = ruleType === 'dateAfter' || ruleType === 'dateBefore'
  return (
    <div className={cn('flex flex-col gap-2 rounded-lg border p-3', !rule.enabled && 'opacity-60')}>
      <div className="flex items-center gap-3">
        <Switch
          aria-label={label}
          checked={rule.enabled}
          onCheckedChange={(enabled) => onChange({ enabled })}
        />
        <span className="min-w-0 flex-1 truncate">
          <span className="font-medium">{label}</span>{' '}
          <span className="text-muted-foreground">{description}</span>
        </span>
        <IconButton icon={Trash2} label={`Remove ${label}`} size="icon-sm" onClick={onRemove} />
      </div>
      {withValue.has(ruleType) && (
        <Input
          aria-label={`${label}: value`}
          type={isDate ? 'date' : 'text'}
          placeholder={ruleType === 'regex' ? '^[A-Z].*' : 'Value'}
          value={readText(rule.value, '')}
          onValueChange={(value) => onChange({ value })}
          className={ruleType === 'regex' ? 'font-mono' : undefined}
        />
      )}
      {ruleType === 'numberRange' && (
        <div className="flex items-center gap-2">
          <NumericInput
            noFormat
            allowNegative
            aria-label="Min"
            placeholder="Min"
            value={readText(rule.value, '')}
            onChange={(value) => onChange({ value })}
            className="min-w-0 flex-1"
          />
          to
          <NumericInput
            noFormat
            allowNegative
            aria-label="Max"
            placeholder="Max"
            value={readText(rule.value2, '')}
            onChange={(value2) => onChange({ value2 })}
            className="min-w-0 flex-1"
          />
        </div>
      )}
      {ruleType === 'customList' && (
        <Textarea
          aria-label="Allowed values"
          placeholder="One value on each line"
          defaultValue={readList(rule.value).join('\n')}
          onChange={({ target }) =>
            onChange({
              value: target.value
                .split('\n')
                .map((line) => line.trim())
                .filter(Boolean),
            })
          }
        />
      )}
      <Input
        aria-label={`${label}: message`}
        placeholder="Custom error message (optional)"
        value={rule.message ?? ''}
        onValueChange={(message) => onChange({ message: message || undefined })}
      />
    </div>
  )
}
