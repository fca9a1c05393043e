import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useDesktopUpdater } from './useDesktopUpdater.ts'

/** Tells that a new version is on its way, and offers the restart once it is there. */
export function DesktopUpdateToast() {
  const { available, state, newVersion, progressPercent, restartToUpdate } = useDesktopUpdater()
  const [isDismissed, setIsDismissed] = useState(false)
  if (!available || isDismissed || (state !== 'downloading' && state !== 'downloaded')) return null

  const version = newVersion ? ` ${newVersion}` : ''
  return (
    <div
      role="status"
      aria-live="polite"
      className="fixed bottom-4 left-4 z-50 w-72 animate-rise rounded-lg border bg-popover px-3.5 py-3 text-sm shadow-popover"
    >
      {state === 'downloading' ? (
        <>
          <p className="font-medium">{`Downloading update${version}...`}</p>
          <Bar fraction={Math.round(progressPercent ?? 0) / 100} className="mt-2.5" />
        </>
      ) : (
        <>
          <p className="font-medium">{`Update${version} ready`}</p>
          <div className="mt-2.5 flex gap-2">
            <Button size="sm" onClick={restartToUpdate}>
              Restart now
            </Button>
            <Button size="sm" variant="ghost" onClick={() => setIsDismissed(true)}>
              Later
            </Button>
          </div>
        </>
      )}
    </div>
  )
}
