/*
 * Offers the workspace's sources in a select and hands the id of the chosen one to the caller,
 * with an empty text for an unknown source.
 */
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useCrm } from '../records/crm.ts'
import { sources } from '../records/pipelines.ts'

interface SourceFieldProps {
  value: string
  onChange: (sourceId: string) => void
  disabled?: boolean
}

/** Where a deal came from. Not there while the workspace names no sources. */
export function SourceField({ value, onChange, disabled }: SourceFieldProps) {
  const { workspaceId } = useCrm()
  const { rows } = sources.useList(workspaceId)
  // A source that is no longer active stays on offer where it is the current value; otherwise the
  // select would have no entry for it.
  const offered = rows.filter(({ id, is_active }) => is_active || id === value)
  if (offered.length === 0) return null
  return (
    <Field label="Source" disabled={disabled}>
      <Select
        value={value}
        disabled={disabled}
        onValueChange={onChange}
        options={[
          { value: '', label: 'Unknown' },
          ...offered.map(({ id, name }) => ({ value: id, label: name })),
        ]}
      />
    </Field>
  )
}
