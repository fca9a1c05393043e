import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { changeCapTable } from '../records/changeCapTable.ts'
import type { ConversionRequest } from '../safes/conversionRequests.ts'

export interface ConversionDecision {
  requests: ConversionRequest[]
  approve: boolean
}

/** Approves or declines conversions, with a reason for whoever asks later. */
export function ConversionDecisionDialog({
  requests,
  approve,
  onClose,
}: ConversionDecision & { onClose: () => void }) {
  const { companyId } = useEquity()
  const [reason, setReason] = useState('')
  const verb = approve ? 'Approve' : 'Decline'
  const [first] = requests

  const decide = async () => {
    const answer = await changeCapTable(companyId, {
      type: 'conversion_decision',
      closingId: first?.closing_id ?? '',
      requestIds: requests.map(({ id }) => id),
      approve,
      reason,
    })
    toast.success(
      answer.closed ? 'Approved, and the round is closed' : approve ? 'Approved' : 'Declined',
    )
  }

  return (
    <FormDialog
      size="sm"
      title={
        requests.length > 1
          ? `${verb} ${plural(requests.length, 'conversion')}`
          : `${verb} the conversion of ${first?.shareholder_name}`
      }
      submitLabel={verb}
      onSubmit={decide}
      onClose={onClose}
    >
      <Field label="Reason" optional help="Kept with the conversion for everyone who asks later.">
        <Textarea value={reason} onChange={(event) => setReason(event.target.value)} />
      </Field>
    </FormDialog>
  )
}
