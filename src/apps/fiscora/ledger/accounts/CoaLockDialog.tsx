import { Lock, LockOpen } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useCoaLock } from './useChartOfAccounts.ts'

interface CoaLockDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  currentlyLocked: boolean
}

/** Asks for the reason before the chart is locked or opened again. */
export function CoaLockDialog({ open, onOpenChange, currentlyLocked }: CoaLockDialogProps) {
  const { setLock } = useCoaLock()
  const [reason, setReason] = useState('')
  const [busy, run] = useBusy()
  const word = currentlyLocked ? 'Unlock' : 'Lock'
  const Icon = currentlyLocked ? LockOpen : Lock

  const change = (next: boolean) => {
    if (!next) setReason('')
    onOpenChange(next)
  }
  const submit = () =>
    run(async () => {
      // The failure has told itself, and what was typed stays.
      const done = await setLock({ locked: !currentlyLocked, reason }).then(
        () => true,
        () => false,
      )
      if (done) change(false)
    })

  return (
    <Dialog
      open={open}
      onOpenChange={change}
      title={
        <span className="flex items-center gap-2">
          <Icon aria-hidden className="size-4 text-muted-foreground" />
          {word} Chart of Accounts
        </span>
      }
      description={
        currentlyLocked
          ? 'Unlocking allows admins, bookkeepers and integrations to add, rename, re-parent or archive accounts.'
          : 'Locking prevents all structural changes to the Chart of Accounts (add, edit, re-parent, archive, delete). Posting transactions to existing accounts is still allowed.'
      }
    >
      <DialogBody className="flex flex-col gap-4">
        <Notice>
          This action is recorded in the audit log with your user id, a timestamp and the reason you
          provide below.
        </Notice>
        <Field
          label={
            <>
              Reason <span className="text-destructive">*</span>
            </>
          }
        >
          <Textarea
            autoFocus
            rows={4}
            value={reason}
            onChange={({ target }) => setReason(target.value)}
            placeholder={
              currentlyLocked
                ? 'e.g. Year-end audit signed off; reopening to add a new sub-account.'
                : 'e.g. Year-end close; preventing structural changes until audit is complete.'
            }
          />
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={() => change(false)}>
          Cancel
        </Button>
        <Button disabled={busy || !reason.trim()} onClick={submit}>
          {busy ? `${word}ing…` : `${word} Chart of Accounts`}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
