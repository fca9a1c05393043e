import { ListPlus, Tag } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import type { FormLine } from '#lib/ledger/journal.ts'
import type { DimensionTag } from '../../dimensions/useTags.ts'
import type { LineChoice, LineChoices } from './lineChoices.ts'

type Details = Pick<
  FormLine,
  'description' | 'contact_id' | 'project_id' | 'class_id' | 'cost_center_id' | 'location_id'
>

const selects: readonly [key: keyof LineChoices, label: string, emptyHint: string][] = [
  ['contact_id', 'Contact', 'No contacts yet'],
  ['project_id', 'Project', 'No projects yet'],
  ['class_id', 'Class', 'No classes configured'],
  ['cost_center_id', 'Cost Center', 'No cost centers configured'],
  ['location_id', 'Location', 'No locations configured'],
]

interface JournalLineDetailsProps {
  line: Details
  /** Names the line for screen readers. */
  number: number
  choices: LineChoices
  /** The company's own dimensions, with their names. */
  tags: readonly DimensionTag[]
  /** Whether the required ones are asked for here. */
  isTagged: boolean
  onChange: (changes: Partial<Details>) => void
  disabled?: boolean
}

/** What a line says beside its account and amount, out of the way until it is wanted. */
export function JournalLineDetails({
  line,
  number,
  choices,
  tags,
  isTagged,
  onChange,
  disabled,
}: JournalLineDetailsProps) {
  const missing = tags.filter((tag) => isTagged && tag.isRequired && !line[tag.column])
  const asked = missing.map(({ label }) => label).join(', ')
  const count = [line.description, ...selects.map(([key]) => line[key])].filter(Boolean).length
  const Icon = count > 0 ? Tag : ListPlus
  return (
    <Popover
      title="Line details"
      align="end"
      keepsFocus
      className="flex w-72 flex-col gap-3"
      trigger={
        <Button
          variant="ghost"
          size="icon-sm"
          disabled={disabled}
          tabIndex={-1}
          title={
            asked
              ? `Still to choose: ${asked}`
              : 'Line details (memo, project, class, cost center, location)'
          }
          aria-label={`Edit line details of line ${number}`}
          className={cn(
            'relative',
            asked ? 'text-destructive' : count > 0 ? 'text-primary' : 'text-muted-foreground',
          )}
        >
          <Icon aria-hidden />
          {count > 0 && (
            <span className="absolute -top-0.5 -right-0.5 grid size-3.5 place-items-center rounded-full bg-primary-fill text-[0.625rem] text-white tabular-nums">
              {count}
            </span>
          )}
        </Button>
      }
    >
      <Field label="Memo">
        <Input
          value={line.description ?? ''}
          placeholder="Line memo (optional)"
          onValueChange={(description) => onChange({ description: description || null })}
        />
      </Field>
      {selects.map(([key, label, emptyHint]) => (
        <DimensionSelect
          key={key}
          label={tags.find(({ column }) => column === key)?.label ?? label}
          error={
            missing.some(({ column }) => column === key)
              ? 'Asked for on income and expenses.'
              : undefined
          }
          value={line[key] ?? null}
          options={choices[key]}
          emptyHint={emptyHint}
          onSelect={(id) => onChange({ [key]: id })}
        />
      ))}
    </Popover>
  )
}

interface DimensionSelectProps {
  label: string
  error?: string
  value: string | null
  options: readonly LineChoice[]
  onSelect: (id: string | null) => void
  emptyHint: string
}

function DimensionSelect({
  label,
  error,
  value,
  options,
  onSelect,
  emptyHint,
}: DimensionSelectProps) {
  // What the line carries already is shown, also when it isn't offered any more.
  const shown = options.filter(({ id, isOffered }) => isOffered || id === value)
  return (
    <Field label={label} error={error}>
      <Combobox
        disabled={shown.length === 0}
        placeholder={shown.length === 0 ? emptyHint : '— None —'}
        value={shown.length === 0 ? null : (value ?? '')}
        options={[
          { value: '', text: '— None —' },
          ...shown.map((option) => ({ value: option.id, text: option.label })),
        ]}
        onValueChange={(id) => onSelect(id || null)}
      />
    </Field>
  )
}
