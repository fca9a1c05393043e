import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { createPageRecovery } from './pageRecovery.ts'
import type { DesktopWindow, Platform } from './platform/platform.ts'
import { isOutsideAddress, type Routes } from './routes.ts'
import type { ResolvedTarget } from './target.ts'
import { waitForDevServer } from './waitForDevServer.ts'
import { isPositionVisible, type WindowStateStore } from './windowState.ts'

interface Surroundings {
  platform: Platform
  target: ResolvedTarget
  routes: Routes
  windowState: WindowStateStore
  devServerUrl?: string
}

/** The one window that shows the whole user interface. */
export function createMainWindow(surroundings: Surroundings) {
  const { platform, target, routes, windowState, devServerUrl } = surroundings
  let mainWindow: DesktopWindow | undefined

  function openOutside(url: string): void {
    if (!isOutsideAddress(url)) return
    platform.openOutside(url).catch((error) => console.warn(`Could not open ${url}`, error))
  }

  async function loadRenderer(win: DesktopWindow, route?: string): Promise<void> {
    if (devServerUrl) await waitForDevServer(devServerUrl)
    if (!win.isDestroyed()) win.load(routes.getInternalRouteUrl(route))
  }

  function createWindow(route?: string): void {
    const { x, y, width, height, isMaximized } = windowState.loadWindowState()
    const isPlaced =
      x !== undefined && y !== undefined && isPositionVisible(x, y, platform.displays())
    const icon = join(platform.root, target.icon)

    const win: DesktopWindow = platform.openWindow(
      {
        frame: true,
        ...target.window,
        title: target.productName,
        icon: existsSync(icon) ? icon : undefined,
        menuBar: target.id === 'orvane',
        width,
        height,
        ...(isPlaced ? { x, y } : {}),
      },
      {
        ready() {
          win.show()
          sendMaximizedState()
        },
        boundsChanged: () => windowState.saveWindowState(win),
        maximizedChanged: sendMaximizedState,
        closing: () => windowState.saveWindowState(win),
        closed() {
          if (mainWindow === win) mainWindow = undefined
        },
        pageGone: (reason) => recovery.pageGone(reason),
        unresponsive: () => recovery.unresponsive(),
        responsive: () => recovery.responsive(),
        allowWindow(url) {
          if (url === '' || url === 'about:blank') return true
          if (routes.isInternalUrl(url)) win.load(url)
          else openOutside(url)
          return false
        },
        allowNavigation(url) {
          if (url === 'about:blank' || routes.isInternalUrl(url)) return true
          openOutside(url)
          return false
        },
      },
    )
    const recovery = createPageRecovery(win)
    mainWindow = win
    if (isMaximized) win.maximize()
    loadRenderer(win, route)
  }

  function sendMaximizedState(): void {
    mainWindow?.send('window:maximized-change', mainWindow.isMaximized())
  }

  /** Shows a link in the window, or only brings the window to the front. */
  function showRoute(route?: string): void {
    if (!mainWindow) {
      createWindow(route)
      return
    }
    if (route) mainWindow.load(routes.getInternalRouteUrl(route))
    mainWindow.bringToFront()
  }

  return { createWindow, showRoute, current: () => mainWindow }
}
