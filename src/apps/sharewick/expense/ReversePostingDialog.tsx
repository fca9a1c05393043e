import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { type JournalPosting, reversePosting } from './journalPostings.ts'

interface ReversePostingDialogProps {
  posting: JournalPosting
  onClose: () => void
}

export function ReversePostingDialog({ posting, onClose }: ReversePostingDialogProps) {
  const [reason, setReason] = useState('')
  return (
    <FormDialog
      size="sm"
      title="Reverse this posting?"
      description="The opposite entry is written into the same month, or today where that month is closed. Both stay on record."
      submitLabel="Reverse"
      onSubmit={async () => void (await reversePosting(posting, reason.trim()))}
      onClose={onClose}
    >
      <Field label="Reason" name="reason">
        <Input required value={reason} onValueChange={setReason} />
      </Field>
    </FormDialog>
  )
}
