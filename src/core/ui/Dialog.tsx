import { Dialog as BaseDialog } from '@base-ui/react/dialog'
import { X } from 'lucide-react'
import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  useRef,
} from 'react'
import { Button, type ButtonProps } from './Button.tsx'
import { cn } from './cn.ts'
import { ConfirmHost, confirm } from './confirm.tsx'
import { backdropClass, panelClass, viewportClass } from './dialogClass.ts'
import { KeepFocus } from './KeepFocus.tsx'

const widths = { sm: 'max-w-md', md: 'max-w-xl', lg: 'max-w-3xl', xl: 'max-w-5xl' }

interface DialogProps extends Pick<ComponentProps<typeof BaseDialog.Popup>, 'initialFocus'> {
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** The button that opens it, when nothing else needs to know whether it is open. */
  trigger?: ReactElement
  title: ReactNode
  description?: ReactNode
  size?: keyof typeof widths
  /** What is changed in it takes effect at once, so that closing it loses nothing. */
  isLive?: boolean
  className?: string
  /** `DialogBody` and `DialogFooter`, or a `Form` around both. */
  children: ReactNode
}

/** Keys that only move the focus, or belong to others. */
const movingKeys = ['Tab', 'Escape', 'Shift', 'Control', 'Alt', 'Meta']
/** What a press chooses, and not only opens. */
const choices =
  'button, [role=option], [role=checkbox], [role=switch], [role=radio], [role=gridcell]'

/** Fields that were changed mark themselves; what is saved at once stands in an element with `data-saved`. */
const isEdited = (popup: Element) =>
  popup.querySelector('[data-dirty]:not([data-saved] *)') !== null

/** Whether the user has entered or chosen anything yet: values that fill themselves in are nothing to lose. */
function useEntries() {
  const hasEntered = useRef(false)
  // The fields of a tab that was left are gone from the page, and their marks with them.
  const hasEditsBehind = useRef(false)
  const enter = () => {
    hasEntered.current = true
  }
  const handlers = {
    onInput: enter,
    onDrop: enter,
    onKeyDown: ({ key }: KeyboardEvent) => {
      if (!movingKeys.includes(key)) enter()
    },
    onClick: ({ target, currentTarget }: MouseEvent) => {
      if ((target as Element).closest('[role=tab]')) {
        hasEditsBehind.current ||= hasEntered.current && isEdited(currentTarget)
        return
      }
      const choice = (target as Element).closest(choices)
      if (choice && !choice.hasAttribute('aria-haspopup')) enter()
    },
  }
  const forget = () => {
    hasEntered.current = false
    hasEditsBehind.current = false
  }
  const hasEdits = (popup: Element | null) =>
    hasEditsBehind.current || (hasEntered.current && popup !== null && isEdited(popup))
  return { hasEdits, forget, handlers }
}

interface FrameProps extends Omit<DialogProps, 'size'> {
  place: string
}

function Frame({
  open,
  onOpenChange,
  trigger,
  title,
  description,
  place,
  isLive,
  className,
  children,
  initialFocus,
}: FrameProps) {
  const popup = useRef<HTMLDivElement>(null)
  const actions = useRef<BaseDialog.Root.Actions>(null)
  const { hasEdits, forget, handlers } = useEntries()

  // Escape and a press outside happen by accident.
  const change = async (next: boolean, details: BaseDialog.Root.ChangeEventDetails) => {
    const accidental = details.reason === 'escape-key' || details.reason === 'outside-press'
    if (next || !accidental || isLive || !hasEdits(popup.current)) {
      forget()
      onOpenChange?.(next)
      return
    }
    details.cancel()
    const discard = await confirm({
      title: 'Discard what you entered?',
      confirmLabel: 'Discard',
      cancelLabel: 'Keep editing',
      destructive: true,
    })
    if (discard) actions.current?.close()
  }

  return (
    <BaseDialog.Root open={open} onOpenChange={change} actionsRef={actions}>
      {trigger && <BaseDialog.Trigger render={trigger} />}
      <BaseDialog.Portal>
        <BaseDialog.Backdrop className={backdropClass} />
        <BaseDialog.Viewport className={cn(viewportClass, place)}>
          <BaseDialog.Popup
            {...handlers}
            ref={popup}
            initialFocus={initialFocus}
            className={cn(panelClass, 'dialog-panel [--notice-inset:1.25rem]', className)}
          >
            <header className="py-4 pr-12 pl-5">
              <BaseDialog.Title className="wrap-anywhere font-semibold text-lg">
                {title}
              </BaseDialog.Title>
              {description && (
                <BaseDialog.Description className="text-muted-foreground">
                  {description}
                </BaseDialog.Description>
              )}
            </header>
            {children}
            {/* Last in the order of focus, so that the dialog opens on its first field. */}
            <DialogClose
              aria-label="Close"
              variant="ghost"
              size="icon-sm"
              className="absolute top-3.5 right-3.5 text-muted-foreground"
            >
              <X />
            </DialogClose>
            <ConfirmHost />
            <KeepFocus />
          </BaseDialog.Popup>
        </BaseDialog.Viewport>
      </BaseDialog.Portal>
    </BaseDialog.Root>
  )
}

const fromBelow = {
  place: 'max-md:items-end max-md:p-0 max-sm:p-0',
  panel:
    'max-md:h-[90dvh] max-md:[&>form]:flex-1 max-md:max-w-none max-md:rounded-b-none max-md:[&_footer]:border-t max-md:[&>header]:border-b',
}

interface CentredDialogProps extends DialogProps {
  /** On a phone it comes from below and takes most of the screen. */
  isAdaptive?: boolean
}

export function Dialog({ size = 'md', className, isAdaptive, ...props }: CentredDialogProps) {
  return (
    <Frame
      {...props}
      place={isAdaptive ? fromBelow.place : ''}
      className={cn(widths[size], isAdaptive && fromBelow.panel, className)}
    />
  )
}

/** A dialog at the window's right edge, for the details of something whose list stays in view. */
export function Sheet({ size = 'sm', className, ...props }: DialogProps) {
  return (
    <Frame
      {...props}
      place="justify-end p-2"
      className={cn(
        'h-full data-ending-style:translate-x-8 data-starting-style:translate-x-8 data-ending-style:scale-100 data-starting-style:scale-100',
        'transition-[opacity,translate] duration-200',
        widths[size],
        className,
      )}
    />
  )
}

/**
 * The part between title and buttons; it scrolls when the window is low, and leaves room below a
 * field that gets the focus for what is wrong with it.
 */
export function DialogBody({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      {...props}
      className={cn(
        'flex min-h-0 flex-1 scroll-pb-12 flex-col gap-4 overflow-y-auto px-5 py-1',
        className,
      )}
    />
  )
}

export function DialogFooter({ className, ...props }: ComponentProps<'footer'>) {
  return <footer {...props} className={cn('flex justify-end gap-2 px-5 pt-4 pb-5', className)} />
}

/** A button that closes the dialog without asking. */
export function DialogClose(props: ButtonProps) {
  return <BaseDialog.Close render={<Button variant="outline" {...props} />} />
}
