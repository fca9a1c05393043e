import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { reversalOf } from '#lib/grants/postings.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { type JournalPosting, queueSbcPostings } from './journalPostings.ts'

interface ReversePostingDialogProps {
  posting: JournalPosting
  /** What is queued already. */
  known: readonly JournalPosting[]
  onClose: () => void
}

export function ReversePostingDialog({ posting, known, onClose }: ReversePostingDialogProps) {
  const { company } = useEquity()
  const [reason, setReason] = useState('')
  return (
    <FormDialog
      size="sm"
      title="Reverse this posting?"
      description="The opposite entry is queued; both stay on record."
      submitLabel="Queue reversal"
      onSubmit={() => queueSbcPostings(company, [reversalOf(posting, reason.trim())], known)}
      onClose={onClose}
    >
      <Field label="Reason" name="reason">
        <Input required value={reason} onValueChange={setReason} />
      </Field>
    </FormDialog>
  )
}
