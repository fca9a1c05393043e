import { pageSettings } from '#core/data/pageSettings.ts'
import type { DesktopBridge } from '#desktop/bridge.ts'

/** The way to the desktop shell; a page in a web browser has none. */
export const desktopBridge = (): DesktopBridge | undefined => globalThis.window?.desktopBridge

/**
 * Who gives the window its buttons: the page, or the system, which on macOS puts them into the left
 * end of the page's title bar. Nobody where the window has a frame, or is a web browser's.
 */
export function windowButtons(): 'page' | 'system' | undefined {
  const bridge = desktopBridge()
  if (!bridge || pageSettings().hasFrame) return undefined
  return bridge.platform === 'darwin' ? 'system' : 'page'
}
