import { useState } from 'react'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { plural } from '#lib/text.ts'
import { type Classification, ClassifyFields, noClassification } from './ClassifyFields.tsx'

interface BulkClassifyDialogProps {
  count: number
  onSubmit: (values: Classification) => Promise<void>
  onClose: () => void
}

/** One account, contact and tax rate for many lines. */
export function BulkClassifyDialog({ count, onSubmit, onClose }: BulkClassifyDialogProps) {
  const [values, setValues] = useState(noClassification)
  return (
    <FormDialog
      title={`Classify ${plural(count, 'line')}`}
      submitLabel="Classify"
      canSubmit={values.contra_account_id !== ''}
      onSubmit={() => onSubmit(values)}
      onClose={onClose}
    >
      <ClassifyFields
        values={values}
        onChange={(change) => setValues((now) => ({ ...now, ...change }))}
      />
    </FormDialog>
  )
}
