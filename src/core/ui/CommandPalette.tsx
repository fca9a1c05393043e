import { Dialog } from '@base-ui/react/dialog'
import { Suspense } from 'react'
import { AppErrorBoundary } from './AppErrorBoundary.tsx'
import { cn } from './cn.ts'
import { useCommands } from './commands.ts'
import { backdropClass, panelClass, viewportClass } from './dialogClass.ts'
import { lazyView } from './lazyView.ts'

const PaletteSearch = lazyView(() => import('./PaletteSearch.tsx'))

interface CommandPaletteProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Finds and runs any command that a mounted screen offers. The page has one; ⌘K opens it. */
export function CommandPalette({ open, onOpenChange }: CommandPaletteProps) {
  useCommands([
    {
      id: 'palette.open',
      label: 'Open the command palette',
      shortcut: '⌘K',
      run: () => onOpenChange(true),
    },
  ])
  return (
    <Dialog.Root open={open} onOpenChange={(next) => onOpenChange(next)}>
      <Dialog.Portal>
        <Dialog.Backdrop className={backdropClass} />
        <Dialog.Viewport className={cn(viewportClass, 'items-start pt-[14dvh]')}>
          <Dialog.Popup
            aria-label="Command palette"
            className={cn(panelClass, 'max-w-xl overflow-hidden')}
          >
            <AppErrorBoundary>
              <Suspense fallback={<div className="h-12" />}>
                <PaletteSearch onDone={() => onOpenChange(false)} />
              </Suspense>
            </AppErrorBoundary>
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
