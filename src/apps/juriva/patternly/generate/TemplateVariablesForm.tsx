/*
 * Draws the form for a document's title and for the variables of its template, one field for each
 * key. It keeps no state: title, values and currency come from the caller, and a changed value
 * goes back inside a new object with all the others. The validation is made elsewhere too, and
 * shows up in three places: as a badge, as a warning at the field concerned, and as a notice with
 * at most six messages.
 */
import { VariableField } from '#core/templates/VariableField.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { TemplateContextValidation } from '#lib/templates/checkValues.ts'
import type { FieldValues, VariableRegistry } from '#lib/templates/variable.ts'
import { plural } from '#lib/text.ts'

interface TemplateVariablesFormProps {
  /**
   * The fields appear in this order.
   */
  keys: readonly string[]
  values: FieldValues
  onChange: (values: FieldValues) => void
  registry: VariableRegistry
  title: string
  titlePlaceholder: string
  onTitleChange: (title: string) => void
  currency: string
  onCurrencyChange?: (code: string) => void
  /**
   * While this is missing, there is neither a badge nor a notice, and no field has a warning.
   */
  validation?: TemplateContextValidation
}

/** What a template needs to know before it becomes a document. */
export function TemplateVariablesForm({
  keys,
  values,
  onChange,
  registry,
  title,
  titlePlaceholder,
  onTitleChange,
  currency,
  onCurrencyChange,
  validation,
}: TemplateVariablesFormProps) {
  // Lets each field look up its message by key. If a key has several issues, the last one is shown
  // at the field, while the badge counts them all.
  const faults = new Map(validation?.issues.map(({ key, message }) => [key, message]))
  return (
    <div className="flex flex-col gap-4">
      <Field label="Document title" name="title">
        <Input
          dir="auto"
          value={title}
          maxLength={500}
          placeholder={titlePlaceholder}
          onValueChange={onTitleChange}
        />
      </Field>
      <div className="flex items-center gap-2">
        <h3 className="font-medium">Fill template variables</h3>
        {validation && (
          <Badge tone={validation.ok ? 'success' : 'warning'}>
            {validation.ok ? 'Ready' : plural(validation.issues.length, 'issue')}
          </Badge>
        )}
      </div>
      {keys.length === 0 ? (
        <p className="text-muted-foreground">This template has no variables.</p>
      ) : (
        <div className="grid grid-cols-2 items-start gap-x-4 gap-y-3 max-sm:grid-cols-1">
          {keys.map((key) => {
            // A key that the registry lacks still gets a field, labelled with the key itself, so
            // that it can be filled in. Its kind is passed as 'unknown' to tell it from a
            // registered string.
            const variable = registry[key] ?? { key, label: key, variable_type: 'string' as const }
            // An entry in `values` counts even when it is empty, so a field that the user has
            // cleared does not jump back to its default.
            const value = Object.hasOwn(values, key) ? values[key] : variable.default_value
            return (
              <VariableField
                key={key}
                variable={variable}
                kind={registry[key]?.variable_type ?? 'unknown'}
                value={value}
                isRequired={variable.validation?.required}
                // A required field that is still empty is no mistake yet.
                warning={value === undefined || value === '' ? undefined : faults.get(key)}
                currency={currency}
                onCurrencyChange={onCurrencyChange}
                onChange={(changed) => onChange({ ...values, [key]: changed })}
              />
            )
          })}
        </div>
      )}
      {validation && !validation.ok && (
        <Notice tone="warning" title="Resolve before generating">
          <ul>
            {validation.issues.slice(0, 6).map(({ key, message }) => (
              <li key={key}>• {message}</li>
            ))}
          </ul>
        </Notice>
      )}
    </div>
  )
}
