import { useRef } from 'react'
import { AlertDialog, AlertDialogClose } from './AlertDialog.tsx'
import { Button } from './Button.tsx'

export interface DeleteRequest {
  title: string
  description: string
  confirmLabel?: string
  onConfirm: () => unknown
}

interface ConfirmDeleteDialogProps {
  pending: DeleteRequest | null | undefined
  onDismiss: () => void
}

/** Open while a delete request is pending. */
export function ConfirmDeleteDialog({ pending, onDismiss }: ConfirmDeleteDialogProps) {
  // The words stay while the dialog fades out.
  const shown = useRef(pending)
  if (pending) shown.current = pending
  const request = shown.current
  if (!request) return null
  return (
    <AlertDialog
      open={!!pending}
      onOpenChange={onDismiss}
      title={request.title}
      description={request.description}
    >
      <AlertDialogClose>Cancel</AlertDialogClose>
      <Button
        variant="destructive"
        onClick={() => {
          pending?.onConfirm()
          onDismiss()
        }}
      >
        {request.confirmLabel ?? 'Delete'}
      </Button>
    </AlertDialog>
  )
}
