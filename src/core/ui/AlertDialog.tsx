import { AlertDialog as BaseAlertDialog } from '@base-ui/react/alert-dialog'
import type { ReactNode } from 'react'
import { Button, type ButtonProps } from './Button.tsx'
import { backdropClass, panelClass, viewportClass } from './dialogClass.ts'
import { KeepFocus } from './KeepFocus.tsx'

interface AlertDialogProps {
  open: boolean
  /** Called with false when Escape or a button of the kind `AlertDialogClose` closes it. */
  onOpenChange: (open: boolean) => void
  title: ReactNode
  description?: ReactNode
  /** The answers, the safe one first: it has the focus when the dialog opens. */
  children: ReactNode
}

/** A question that must be answered before anything else; a press outside doesn't close it. */
export function AlertDialog({
  open,
  onOpenChange,
  title,
  description,
  children,
}: AlertDialogProps) {
  return (
    <BaseAlertDialog.Root open={open} onOpenChange={(next) => onOpenChange(next)}>
      <BaseAlertDialog.Portal>
        <BaseAlertDialog.Backdrop className={backdropClass} />
        <BaseAlertDialog.Viewport className={viewportClass}>
          <BaseAlertDialog.Popup className={`${panelClass} max-w-md p-5`}>
            <BaseAlertDialog.Title className="font-semibold text-lg">{title}</BaseAlertDialog.Title>
            {description && (
              <BaseAlertDialog.Description
                render={<div />}
                className="mt-1.5 min-h-0 overflow-y-auto text-muted-foreground"
              >
                {description}
              </BaseAlertDialog.Description>
            )}
            <div className="mt-5 flex justify-end gap-2">{children}</div>
            <KeepFocus />
          </BaseAlertDialog.Popup>
        </BaseAlertDialog.Viewport>
      </BaseAlertDialog.Portal>
    </BaseAlertDialog.Root>
  )
}

export function AlertDialogClose(props: ButtonProps) {
  return <BaseAlertDialog.Close render={<Button variant="outline" {...props} />} />
}
