/*
 * Shows a workspace's custom fields on a deal and saves each change under the field's id. The
 * definitions and the deal's values are loaded separately and meet in CustomFields, which gives
 * each DealField its own value and a setter. DealField adds the label, the link and the editing
 * right around the shared input.
 */
import { ExternalLink } from 'lucide-react'
import type { Json, Row } from '#core/data/client.ts'
import { CustomFieldInput } from '#core/fields/CustomFieldInput.tsx'
import { readFieldType } from '#core/fields/customField.ts'
import { Field } from '#core/ui/Field.tsx'
import { readList } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { useCrm } from '../records/crm.ts'
import { customFields, useCustomValues } from './customFields.ts'

interface CustomFieldsProps {
  dealId: string
  /** Of the deal: in that of the sums, a press in the settings would turn its dollars into yen. */
  currency: string
}

/** The workspace's own fields of a deal, each saved by itself. */
export function CustomFields({ dealId, currency }: CustomFieldsProps) {
  // The hooks below need a text even while the workspace is not known yet.
  const { workspaceId = '' } = useCrm()
  const { rows: fields } = customFields.useList(workspaceId)
  const { values, setValue } = useCustomValues(workspaceId, dealId)
  // Waits for the values as well as the definitions. Inputs drawn earlier would look empty
  // although something is stored.
  if (fields.length === 0 || !values) return null
  return (
    <section className="flex flex-col gap-3">
      <h2 className="font-medium">Custom Fields</h2>
      <div className="grid grid-cols-2 gap-3">
        {fields.map((field) => (
          <DealField
            key={field.id}
            field={field}
            currency={currency}
            value={values[field.id] ?? null}
            onChange={(value) => setValue(field.id, value)}
          />
        ))}
      </div>
    </section>
  )
}

interface DealFieldProps {
  field: Row<'dealwright_custom_fields'>
  currency: string
  value: Json
  onChange: (value: Json) => void
}

function DealField({ field, currency, value, onChange }: DealFieldProps) {
  // Without the right to edit, the field is still shown, but disabled.
  const { canEdit } = useCrm()
  const { id, name, field_type, options, is_required: isRequired } = field
  // Only fields of type url get a link. An empty text or null is passed as undefined, and where
  // safeLink returns nothing, the icon is left out.
  const link = field_type === 'url' ? safeLink(value || undefined) : undefined
  // The stored row is translated into the shape the shared input takes: the type is read from its
  // text, and options become a list of texts even if numbers are stored. Required fields are
  // marked with a star in the label.
  return (
    <Field
      label={
        <>
          {name}
          {isRequired && <span className="text-destructive"> *</span>}
        </>
      }
      disabled={!canEdit}
      aside={
        link && (
          <a href={link} target="_blank" rel="noopener noreferrer" aria-label={`Open ${name}`}>
            <ExternalLink aria-hidden className="size-3.5" />
          </a>
        )
      }
    >
      <CustomFieldInput
        field={{
          id,
          name,
          type: readFieldType(field_type),
          options: readList(options).map(String),
          isRequired,
        }}
        value={value}
        disabled={!canEdit}
        currency={currency}
        onChange={onChange}
      />
    </Field>
  )
}
