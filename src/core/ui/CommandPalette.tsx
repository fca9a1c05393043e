import { Dialog } from '@base-ui/react/dialog'
import { Search } from 'lucide-react'
import { Suspense, useState } from 'react'
import { AppErrorBoundary } from './AppErrorBoundary.tsx'
import { cn } from './cn.ts'
import { matchesShortcut, useCommands } from './commands.ts'
import { backdropClass, panelClass, viewportClass } from './dialogClass.ts'
import { lazyView } from './lazyView.ts'

const PaletteSearch = lazyView(() => import('./PaletteSearch.tsx'))

/** What people type while the search itself is still loading is handed over to it. */
function LoadedSearch({ onDone }: { onDone: () => void }) {
  const [typed, setTyped] = useState('')
  const field = (
    <div className="flex h-12 items-center gap-3 px-4">
      <Search aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <input
        aria-label="Commands"
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
        className="h-full flex-1 bg-transparent text-base outline-none"
      />
    </div>
  )
  return (
    <Suspense fallback={field}>
      <PaletteSearch begun={typed} onDone={onDone} />
    </Suspense>
  )
}

interface CommandPaletteProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** The same keys close it again. */
const opening = '⌘K'

/** Finds and runs any command that a mounted screen offers. The page has one; ⌘K opens it. */
export function CommandPalette({ open, onOpenChange }: CommandPaletteProps) {
  useCommands([
    {
      id: 'palette.open',
      label: 'Open the command palette',
      shortcut: opening,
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
            onKeyDown={(event) => {
              if (!matchesShortcut(event.nativeEvent, opening)) return
              event.preventDefault()
              onOpenChange(false)
            }}
            className={cn(panelClass, 'max-w-xl overflow-hidden')}
          >
            <AppErrorBoundary>
              <LoadedSearch onDone={() => onOpenChange(false)} />
            </AppErrorBoundary>
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
