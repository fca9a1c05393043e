import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { Toaster as BaseToaster, toast as notify } from 'sonner'
import { Spinner } from './Spinner.tsx'

interface ToastOptions {
  description?: ReactNode
  /** A toast with the id of one that is shown replaces it. */
  id?: string | number
  /** Milliseconds; 4 seconds by default, 8 for errors and warnings. */
  duration?: number
  action?: { label: string; onClick: () => void }
  /** In place of the sign for its kind. */
  icon?: ReactNode
}

type Show = (message: ReactNode, options?: ToastOptions) => string | number

/** People need time to read what went wrong. */
const unhurried =
  (show: Show): Show =>
  (message, options) =>
    show(message, { duration: 8000, ...options })

/** The page's notifier. */
export const toast = {
  success: notify.success as Show,
  error: unhurried(notify.error),
  warning: unhurried(notify.warning),
  info: notify.info as Show,
  message: notify.message as Show,
  loading: notify.loading as Show,
  dismiss: (id?: string | number) => {
    notify.dismiss(id)
  },
}

interface KitToast {
  title: string
  description?: ReactNode
  variant?: 'default' | 'destructive'
}

const kitToast = {
  toast: ({ title, description, variant }: KitToast) =>
    (variant === 'destructive' ? toast.error : toast.message)(title, { description }),
}

/** The same notifier in the form that takes one object. */
export const useToast = () => kitToast

/** Shows the toasts. They stand beside the page's root, above any dialog. */
export function Toaster() {
  return createPortal(
    <BaseToaster
      position="bottom-right"
      expand
      gap={8}
      offset={{ bottom: 'var(--toasts-from-below, 24px)' }}
      mobileOffset={{ bottom: 'var(--toasts-from-below, 16px)' }}
      style={{ fontFamily: 'inherit' }}
      icons={{
        success: <CircleCheck className="size-4 text-success" />,
        error: <CircleAlert className="size-4 text-destructive" />,
        warning: <TriangleAlert className="size-4 text-warning" />,
        info: <Info className="size-4 text-primary" />,
        loading: <Spinner />,
      }}
      toastOptions={{
        unstyled: true,
        classNames: {
          toast:
            'flex w-(--width) items-start gap-2.5 rounded-lg border bg-popover px-3.5 py-3 text-foreground text-sm shadow-popover',
          icon: 'relative mt-0.5 size-4 shrink-0',
          content: 'min-w-0 flex-1',
          title: 'font-medium',
          description: 'text-muted-foreground',
          actionButton:
            'shrink-0 rounded-sm px-1.5 font-medium text-primary hover:bg-accent focus-visible:outline-2',
        },
      }}
    />,
    document.body,
  )
}
