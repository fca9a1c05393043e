import type { DesktopBridge } from '#desktop/bridge.ts'

/** The way to the desktop shell; a page in a web browser has none. */
export const desktopBridge = (): DesktopBridge | undefined => globalThis.window?.desktopBridge
