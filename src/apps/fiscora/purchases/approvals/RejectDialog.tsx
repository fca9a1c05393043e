import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'

interface RejectDialogProps {
  /** "bill BILL-1004" */
  document: string
  onReject: (comment: string) => Promise<unknown>
  onClose: () => void
}

/** Says no, and why, so that whoever asked can put it right. */
export function RejectDialog({ document, onReject, onClose }: RejectDialogProps) {
  const [comment, setComment] = useState('')
  return (
    <FormDialog
      title={`Reject ${document}?`}
      submitLabel="Reject"
      destructive
      size="sm"
      onSubmit={async () => void (await onReject(comment.trim()))}
      onClose={onClose}
    >
      <Field label="Reason" optional>
        <Textarea value={comment} onChange={({ target }) => setComment(target.value)} />
      </Field>
    </FormDialog>
  )
}
