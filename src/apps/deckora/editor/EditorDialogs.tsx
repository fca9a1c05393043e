/*
 * Shows the one dialog that is asked for by its id, and fetches its code when needed. An error in
 * it stays within the boundary, and the editor around it goes on.
 */
import { Suspense, useEffect } from 'react'
import { whenIdle } from '#core/apps/suiteApps.ts'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { lazyView } from '#core/ui/lazyView.ts'

const dialogs = {
  share: lazyView(() => import('../dialogs/ShareDialog.tsx')),
  import: lazyView(() => import('../dialogs/ImportDialog.tsx')),
  versions: lazyView(() => import('../dialogs/VersionHistory.tsx')),
  find: lazyView(() => import('../dialogs/FindReplace.tsx')),
  shortcuts: lazyView(() => import('../dialogs/KeyboardShortcuts.tsx')),
  redesign: lazyView(() => import('../dialogs/RedesignDialog.tsx')),
  template: lazyView(() => import('../dialogs/SaveTemplateDialog.tsx')),
  theme: lazyView(() => import('../dialogs/ThemeDialog.tsx')),
  wizard: lazyView(() => import('../ai/SlidesWizard.tsx')),
}
/**
 * Taken from the keys above, so a new dialog needs just its entry there to become a valid id.
 */
export type DialogId = keyof typeof dialogs | undefined

/** The editor's dialogs, most fetched when they are first opened. */
export function EditorDialogs({ dialog, onClose }: { dialog: DialogId; onClose: () => void }) {
  // Whoever presses its keys goes on typing.
  useEffect(() => whenIdle(dialogs.find.preload), [])
  // Stands after the effect, so that the find dialog is fetched ahead even while none is open.
  if (!dialog) return null
  const Dialog = dialogs[dialog]
  return (
    <AppErrorBoundary>
      <Suspense>
        <Dialog onClose={onClose} />
      </Suspense>
    </AppErrorBoundary>
  )
}
