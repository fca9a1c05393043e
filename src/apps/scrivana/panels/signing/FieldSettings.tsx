import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import type { FieldConfig, SigningField } from './fieldCategories.ts'

interface FieldSettingsProps {
  field: SigningField
  count: number
  recipientColor?: string
  fieldConfig: FieldConfig
  onConfigChange: (config: FieldConfig) => void
  onInsert: () => void
  onCancel: () => void
}

/** How a field will ask its signer, before it is put at the cursor. */
export function FieldSettings({
  field: { type, label, icon: Icon },
  count,
  recipientColor = 'var(--primary)',
  fieldConfig,
  onConfigChange,
  onInsert,
  onCancel,
}: FieldSettingsProps) {
  const change = (values: Partial<FieldConfig>) => onConfigChange({ ...fieldConfig, ...values })
  return (
    <form
      aria-label={label}
      className="col-span-2 flex flex-col gap-3 rounded-lg border bg-card p-3"
      style={{ borderColor: recipientColor }}
      onSubmit={(event) => {
        event.preventDefault()
        onInsert()
      }}
      onKeyDown={(event) => event.key === 'Escape' && onCancel()}
    >
      <p className="flex items-center gap-2 font-medium">
        <Icon aria-hidden className="size-4" style={{ color: recipientColor }} />
        {label}
        {count > 0 && (
          <span className="ml-auto font-normal text-muted-foreground text-xs">{count} placed</span>
        )}
      </p>
      <Field label="Label">
        <Input
          autoFocus
          placeholder={label}
          value={fieldConfig.label}
          onValueChange={(next) => change({ label: next })}
        />
      </Field>
      {(type === 'text' || type === 'textarea') && (
        <Field label="Hint" optional>
          <Input
            value={fieldConfig.placeholder}
            onValueChange={(placeholder) => change({ placeholder })}
          />
        </Field>
      )}
      {type === 'dropdown' && (
        <Field label="Choices" help="One on each line">
          <Textarea
            value={fieldConfig.options}
            onChange={({ target }) => change({ options: target.value })}
          />
        </Field>
      )}
      <Checkbox
        label="Must be filled in"
        checked={fieldConfig.required}
        onCheckedChange={(required) => change({ required })}
      />
      <div className="flex justify-end gap-2">
        <Button size="sm" variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
        <Button
          size="sm"
          type="submit"
          disabled={type === 'dropdown' && !fieldConfig.options.trim()}
        >
          Insert
        </Button>
      </div>
    </form>
  )
}
