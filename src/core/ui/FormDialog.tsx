import { type ReactNode, useRef } from 'react'
import { Button } from './Button.tsx'
import { cn } from './cn.ts'
import { Dialog, DialogBody, DialogClose, DialogFooter } from './Dialog.tsx'
import { Form, type FormErrors, hasErrors } from './Form.tsx'

interface FormDialogProps {
  title: string
  description?: ReactNode
  size?: 'sm' | 'md' | 'lg' | 'xl'
  /** On a phone it comes from below and takes most of the screen. */
  isAdaptive?: boolean
  /** The verb of the button that saves; the title where there is none. */
  submitLabel?: string
  /** Where "Cancel" could mean what the form does. */
  closeLabel?: string
  /** False while there is nothing to save. */
  canSubmit?: boolean
  /** What it does can't be taken back. */
  destructive?: boolean
  /** At the left end, apart from the way out: to delete the record, say. */
  aside?: ReactNode
  /** Saves what was typed, or returns what is wrong with it. The dialog closes when it was saved. */
  // biome-ignore lint/suspicious/noConfusingVoidType: most handlers have no mistakes to return.
  onSubmit: () => Promise<void | FormErrors> | FormErrors
  onClose: () => void
  /** Fields stand in two columns, except in a small dialog; `col-span-2` takes both. */
  className?: string
  children: ReactNode
}

/** Where there is something to enter: text, or a choice that is still open. */
const entries =
  'input:not([type=radio], [type=checkbox], [type=file], [aria-hidden]), textarea, [role=combobox][data-placeholder]'

/** A record's form in a dialog. It is rendered while it is open. */
export function FormDialog({
  title,
  description,
  size,
  isAdaptive,
  submitLabel = title,
  closeLabel = 'Cancel',
  canSubmit = true,
  destructive,
  aside,
  onSubmit,
  onClose,
  className,
  children,
}: FormDialogProps) {
  const body = useRef<HTMLDivElement>(null)
  const submit = async () => {
    const mistakes = await onSubmit()
    if (mistakes && hasErrors(mistakes)) return mistakes
    onClose()
  }
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={title}
      description={description}
      size={size}
      isAdaptive={isAdaptive}
      // Whoever opens a form wants to type, also where a choice that is made already stands above the first field.
      initialFocus={() => body.current?.querySelector<HTMLElement>(entries) ?? true}
    >
      <Form onSubmit={submit}>
        <DialogBody
          ref={body}
          className={cn(
            'grid items-start gap-4',
            size === 'sm' ? 'grid-cols-1' : 'grid-cols-2 max-sm:*:col-span-2',
            className,
          )}
        >
          {children}
        </DialogBody>
        <DialogFooter>
          {aside && <div className="mr-auto self-center">{aside}</div>}
          <DialogClose>{closeLabel}</DialogClose>
          <Button
            type="submit"
            variant={destructive ? 'destructive' : 'default'}
            disabled={!canSubmit}
          >
            {submitLabel}
          </Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
