import { Dialog } from '@base-ui/react/dialog'
import { Construction } from 'lucide-react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { backdropClass, panelClass, viewportClass } from '#core/ui/dialogClass.ts'
import { Spinner } from '#core/ui/Spinner.tsx'

/** Lies over the page while the system is closed for maintenance, and goes by itself. The page below stays. */
export function ClosedCurtain({ message }: { message: string }) {
  const { signOut } = useAuth()
  return (
    <Dialog.Root open>
      <Dialog.Portal>
        <Dialog.Backdrop className={backdropClass} />
        <Dialog.Viewport className={viewportClass}>
          <Dialog.Popup className={`${panelClass} max-w-md items-center p-8 text-center`}>
            <Construction aria-hidden className="size-6 text-warning" />
            <Dialog.Title className="mt-3 font-semibold text-lg">
              Closed for maintenance
            </Dialog.Title>
            <Dialog.Description className="mt-1 whitespace-pre-wrap">{message}</Dialog.Description>
            <p className="mt-4 flex items-center gap-2 text-muted-foreground text-xs">
              <Spinner />
              What you have typed stays here, and is saved when we are back.
            </p>
            <Button variant="link" size="sm" className="mt-3" onClick={signOut}>
              Sign in as an administrator
            </Button>
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
