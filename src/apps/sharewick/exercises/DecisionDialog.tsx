import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { boughtClass, type ExerciseDecision } from '#lib/equity/exerciseGrant.ts'
import { costOf } from '#lib/fraction.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { OptionGrant } from '../records/grants.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { askAboutNewShares } from '../records/shareholders.ts'
import { type ExerciseRequest, useExerciseRequests } from './exerciseRequests.ts'

export interface Decision {
  action: ExerciseDecision['action']
  request: ExerciseRequest
}

interface DecisionDialogProps extends Decision {
  grant?: OptionGrant
  onClose: () => void
}

const words: Record<Decision['action'], { title: string; submit: string }> = {
  approve: { title: 'Approve this exercise?', submit: 'Approve' },
  decline: { title: 'Decline this exercise?', submit: 'Decline' },
  // "Cancel" is the dialog's own way out.
  cancel: { title: 'Withdraw this request?', submit: 'Withdraw' },
}

export function DecisionDialog({ action, request, grant, onClose }: DecisionDialogProps) {
  const { companyId, format } = useEquity()
  const { decideRequest } = useExerciseRequests(companyId)
  const { shareClasses } = useShareClasses(companyId)
  const [reason, setReason] = useState('')
  const holder = grant?.recipient_name ?? 'The holder'
  const shares = format.formatNumber(request.shares)
  const price = grant?.strike_price ?? request.strike_price_at_request
  const effects: Record<Decision['action'], string> = {
    approve: `${holder} gets ${shares} shares for ${format.formatCurrency(costOf(request.shares, price))}, and the cap table changes at once.`,
    decline: `${holder} asked for ${shares} shares. The options stay as they are.`,
    cancel: `For a request that ${holder} no longer wants. The options stay as they are.`,
  }

  return (
    <FormDialog
      size="sm"
      title={words[action].title}
      description={effects[action]}
      submitLabel={words[action].submit}
      onSubmit={async () => {
        if (action === 'approve' && grant) {
          const classId = boughtClass(grant, shareClasses)
          await askAboutNewShares(companyId, [{ classId, shares: request.shares }])
        }
        await decideRequest({ action, request_id: request.id, reason })
      }}
      onClose={onClose}
    >
      <Field label="Note" optional help="Kept with the request.">
        <Textarea value={reason} onChange={(event) => setReason(event.target.value)} />
      </Field>
    </FormDialog>
  )
}
