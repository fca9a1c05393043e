import { DesktopWindowControls } from './DesktopWindowControls.tsx'

/** Moves and closes a frameless window on screens that have no title bar of their own. */
export function DesktopWindowBar() {
  return (
    <div className="fixed inset-x-0 top-0 z-40 flex h-11 justify-end [-webkit-app-region:drag] empty:hidden">
      <DesktopWindowControls />
    </div>
  )
}
