import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { costOf } from '#lib/fraction.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { OptionGrant } from '../records/grants.ts'
import { type ExerciseRequest, useExerciseRequests } from './exerciseRequests.ts'

interface DecisionDialogProps {
  action: 'approve' | 'decline'
  request: ExerciseRequest
  grant?: OptionGrant
  onClose: () => void
}

export function DecisionDialog({ action, request, grant, onClose }: DecisionDialogProps) {
  const { companyId, format } = useEquity()
  const { decideRequest } = useExerciseRequests(companyId)
  const [reason, setReason] = useState('')
  const approves = action === 'approve'
  const verb = approves ? 'Approve' : 'Decline'
  const shares = format.formatNumber(request.shares)
  const price = grant?.strike_price ?? request.strike_price_at_request

  const decide = async () => {
    await decideRequest({ action, request_id: request.id, reason })
    onClose()
  }

  return (
    <Dialog
      open
      size="sm"
      onOpenChange={(open) => !open && onClose()}
      title={`${verb} this exercise?`}
      description={
        approves
          ? `${grant?.recipient_name ?? 'The holder'} gets ${shares} shares for ${format.formatCurrency(costOf(request.shares, price))}, and the cap table changes at once.`
          : `${grant?.recipient_name ?? 'The holder'} asked for ${shares} shares. The options stay as they are.`
      }
    >
      <Form onSubmit={decide}>
        <DialogBody>
          <Field label="Note" optional help="Kept with the request.">
            <Textarea value={reason} onChange={(event) => setReason(event.target.value)} />
          </Field>
        </DialogBody>
        <DialogFooter>
          <DialogClose>Cancel</DialogClose>
          <Button type="submit" variant={approves ? 'default' : 'destructive'}>
            {verb}
          </Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
