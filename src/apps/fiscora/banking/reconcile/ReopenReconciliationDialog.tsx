import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { financeToast } from '../../kit/financeToast.ts'

interface ReopenReconciliationDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  reportLabel: string
  isAdmin: boolean
  isSubmitting: boolean
  /** Only its failure keeps the dialog open. */
  onSubmit: (reason: string) => Promise<void>
}

export function ReopenReconciliationDialog({
  open,
  onOpenChange,
  reportLabel,
  isAdmin,
  isSubmitting,
  onSubmit,
}: ReopenReconciliationDialogProps) {
  const [reason, setReason] = useState('')
  const close = () => {
    if (isSubmitting) return
    setReason('')
    onOpenChange(false)
  }
  const submit = async () => {
    if (!reason.trim()) {
      financeToast.error('Reason is required to reopen a sealed reconciliation')
      return
    }
    try {
      await onSubmit(reason.trim())
      setReason('')
      onOpenChange(false)
    } catch {
      // Whoever was asked has said why; what was typed stays.
    }
  }
  return (
    <Dialog
      open={open}
      onOpenChange={(next) => !next && close()}
      size="sm"
      title="Reopen sealed reconciliation"
      description={`Reopens ${reportLabel}. The signature is revoked, the period stops blocking new postings, and this action is recorded in the audit trail.`}
    >
      <DialogBody>
        {isAdmin ? (
          <>
            <Field label="Reason">
              <Textarea
                autoFocus
                rows={3}
                value={reason}
                onChange={(event) => setReason(event.target.value)}
                disabled={isSubmitting}
                placeholder="e.g. Bank corrected a duplicate transaction we already reconciled"
              />
            </Field>
            <Notice tone="warning">
              Reopening exposes the period to new postings again. You'll need to re-run the
              reconciliation and sign off again to re-seal it.
            </Notice>
          </>
        ) : (
          <Notice>
            Only admins can reopen a sealed reconciliation. Ask a Fiscora admin to perform this
            action.
          </Notice>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={isSubmitting} onClick={close}>
          Cancel
        </Button>
        {isAdmin && (
          <Button variant="destructive" disabled={isSubmitting || !reason.trim()} onClick={submit}>
            {isSubmitting ? 'Reopening…' : 'Reopen reconciliation'}
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}
