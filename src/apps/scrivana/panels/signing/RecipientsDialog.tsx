import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import type { OverlayProps } from '../../frame/panels.ts'
import { RecipientList } from './RecipientList.tsx'

export default function RecipientsDialog({ open, onClose }: OverlayProps) {
  return (
    <Dialog
      open={open}
      onOpenChange={onClose}
      size="sm"
      title="Recipients"
      description="Signers sign in this order when they sign one after another."
    >
      <DialogBody>
        <RecipientList />
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>Done</Button>
      </DialogFooter>
    </Dialog>
  )
}
