import { DesktopWindowControls } from './DesktopWindowControls.tsx'
import { windowButtons } from './desktopBridge.ts'

/** Moves and closes a frameless window on screens that have no title bar of their own. */
export function DesktopWindowBar() {
  if (!windowButtons()) return null
  return (
    <div className="fixed inset-x-0 top-0 z-40 flex h-11 justify-end [-webkit-app-region:drag]">
      <DesktopWindowControls />
    </div>
  )
}
