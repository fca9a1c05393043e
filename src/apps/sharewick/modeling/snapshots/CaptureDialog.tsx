import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { localToday } from '#lib/day.ts'
import type { SnapshotData } from '#lib/equity/snapshot.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useCapTableSnapshots } from '../../records/snapshots.ts'

interface CaptureDialogProps {
  /** The cap table as it stands. */
  data: SnapshotData
  onSaved: (id: string) => void
  onClose: () => void
}

export function CaptureDialog({ data, onSaved, onClose }: CaptureDialogProps) {
  const { companyId, format } = useEquity()
  const { createSnapshot } = useCapTableSnapshots(companyId)
  const [label, setLabel] = useState(() => `Cap table, ${format.formatDate(localToday())}`)
  const [description, setDescription] = useState('')
  const save = async () => {
    const { id } = await createSnapshot({
      company_id: companyId,
      label: label.trim(),
      description: description.trim() || null,
      snapshot_data: { ...data },
    })
    onSaved(id)
  }
  return (
    <FormDialog
      title="Take snapshot"
      description="Keeps who holds what today, with all rounds and grants, to compare with later."
      size="sm"
      submitLabel="Take snapshot"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name">
        <Input required value={label} onValueChange={setLabel} />
      </Field>
      <Field label="Description" optional>
        <Textarea
          value={description}
          onChange={(event) => setDescription(event.currentTarget.value)}
        />
      </Field>
    </FormDialog>
  )
}
