import { Dialog } from '@base-ui/react/dialog'
import { X } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import { LauncherPanel } from './LauncherPanel.tsx'
import { transitionStyles, useMoves } from './launcherLook.ts'
import { OverlayBackground } from './OverlayBackground.tsx'

/** The launcher over whatever screen is open. */
export default function LauncherOverlay() {
  const { isOpen, closeLauncher, config } = useAppLauncher()
  const search = useRef<HTMLInputElement>(null)
  const moves = useMoves(config) && config.transitionStyle !== 'instant'
  const transition = transitionStyles.find(({ id }) => id === config.transitionStyle)

  return (
    <Dialog.Root open={isOpen} onOpenChange={(open) => !open && closeLauncher()}>
      <Dialog.Portal>
        <OverlayBackground settings={config.backgroundConfig} />
        <Dialog.Popup
          initialFocus={search}
          style={{ transitionDuration: moves ? '180ms' : '0s' }}
          className={cn(
            'fixed inset-0 z-50 overflow-y-auto pt-16 pb-8 outline-none transition-[opacity,scale,translate,transform,filter,clip-path] ease-out data-ending-style:opacity-0 data-starting-style:opacity-0',
            moves && transition?.className,
          )}
        >
          <Dialog.Title className="sr-only">Apps</Dialog.Title>
          <LauncherPanel searchRef={search} onClose={closeLauncher} />
          <Dialog.Close
            render={
              <Button
                variant="ghost"
                size="icon"
                aria-label="Close"
                className="fixed top-4 right-4 text-muted-foreground"
              >
                <X aria-hidden />
              </Button>
            }
          />
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
