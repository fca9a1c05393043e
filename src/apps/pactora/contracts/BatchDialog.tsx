import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { contractStatuses } from '#lib/contracts/contracts.ts'
import { batchAddTags, batchChangeStatus } from '../records/batchActions.ts'
import { splitTags } from '../wizard/contractForm.ts'

/** The others follow from approvals, signatures and renewals. */
const byHand = ['draft', 'negotiation', 'active', 'expired', 'terminated', 'cancelled'] as const

interface BatchDialogProps {
  kind: 'status' | 'tags'
  ids: string[]
  onClose: () => void
}

export function BatchDialog({ kind, ids, onClose }: BatchDialogProps) {
  const [value, setValue] = useState('')
  const isStatus = kind === 'status'
  return (
    <FormDialog
      size="sm"
      title={isStatus ? 'Change status' : 'Add tags'}
      submitLabel={isStatus ? 'Change' : 'Add'}
      canSubmit={isStatus ? value !== '' : splitTags(value).length > 0}
      onSubmit={async () => {
        if (isStatus) await batchChangeStatus(ids, value)
        else await batchAddTags(ids, splitTags(value))
      }}
      onClose={onClose}
    >
      {isStatus ? (
        <Field
          label="Status"
          help="Approvals, signatures and renewals set the others by themselves."
        >
          <Select
            value={value || null}
            onValueChange={setValue}
            options={byHand.map((status) => ({
              value: status,
              label: contractStatuses[status].label,
            }))}
          />
        </Field>
      ) : (
        <Field label="Tags (comma-separated)">
          <Input value={value} onValueChange={setValue} />
        </Field>
      )}
    </FormDialog>
  )
}
