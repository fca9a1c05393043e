import { Suspense, useState } from 'react'
import { useScrivanaOverlayContext } from './overlayContext.ts'
import { panelAt } from './panels.ts'
import { everywhereOverlays, overOverlays, sideOverlays } from './places.ts'
import { type OverlayFlag, setterOf } from './uiState.ts'

/**
 * Panels that stand beside the page, one after the other. In a small window they share one column, or
 * nothing of the page would be left.
 */
export const SideOverlays = () => (
  <div className="side-overlays flex shrink-0 empty:hidden max-xl:w-64 max-xl:flex-col max-xl:*:min-h-0 max-xl:*:w-full max-xl:*:flex-1 max-xl:*:not-first:border-t print:hidden">
    {sideOverlays.map((flag) => (
      <SideOverlay key={flag} flag={flag} />
    ))}
  </div>
)

/** Dialogs over the page. */
export const DocumentOverlays = () =>
  [...overOverlays, ...everywhereOverlays].map((flag) => <Over key={flag} flag={flag} />)

/** Those that need no open document. */
export const EverywhereOverlays = () =>
  everywhereOverlays.map((flag) => <Over key={flag} flag={flag} />)

function useOverlay(flag: OverlayFlag) {
  const ui = useScrivanaOverlayContext()
  return { Panel: panelAt(flag), open: ui[flag], onClose: () => setterOf(ui, flag)(false) }
}

function SideOverlay({ flag }: { flag: OverlayFlag }) {
  const { Panel, open, onClose } = useOverlay(flag)
  if (!Panel || !open) return null
  return (
    <Suspense fallback={null}>
      <Panel open onClose={onClose} />
    </Suspense>
  )
}

/** A dialog keeps what was typed in it while it is closed. */
function Over({ flag }: { flag: OverlayFlag }) {
  const { Panel, open, onClose } = useOverlay(flag)
  const [wasOpened, setWasOpened] = useState(open)
  if (open && !wasOpened) setWasOpened(true)
  if (!Panel || !wasOpened) return null
  return (
    <Suspense fallback={null}>
      <Panel open={open} onClose={onClose} />
    </Suspense>
  )
}
