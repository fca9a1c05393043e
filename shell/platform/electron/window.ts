import { join } from 'node:path'
import { app, BrowserWindow, dialog, type WebContents } from 'electron'
import type { DesktopWindow, WindowEvents, WindowOptions } from '../platform.ts'

export function openElectronWindow(options: WindowOptions, events: WindowEvents): DesktopWindow {
  const { trafficLightPosition, menuBar, ...look } = options
  const win = new BrowserWindow({
    ...look,
    ...(process.platform === 'darwin' ? { trafficLightPosition } : {}),
    show: false,
    autoHideMenuBar: true,
    webPreferences: {
      preload: join(import.meta.dirname, 'preload.cjs'),
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      spellcheck: true,
    },
  })
  if (!menuBar) win.removeMenu()
  const page = win.webContents

  win.once('ready-to-show', events.ready)
  win.on('resize', events.boundsChanged).on('move', events.boundsChanged)
  win.on('maximize', () => events.maximizedChanged(true))
  win.on('unmaximize', () => events.maximizedChanged(false))
  win.on('close', events.closing).on('closed', events.closed)
  win.on('unresponsive', events.unresponsive).on('responsive', events.responsive)
  page.on('render-process-gone', (_, { reason }) =>
    events.pageGone(reason === 'clean-exit' ? reason : 'crashed'),
  )
  page.on('will-prevent-unload', (event) => {
    if (mayLeave(win)) event.preventDefault()
  })
  guardLinks(page, events)
  if (process.platform === 'darwin' && !menuBar) keepMacKeys(win)

  return {
    bounds: () => win.getNormalBounds(),
    isMaximized: () => win.isMaximized(),
    isMinimized: () => win.isMinimized(),
    isFullScreen: () => win.isFullScreen(),
    isDestroyed: () => win.isDestroyed(),
    show: () => win.show(),
    minimize: async () => win.minimize(),
    maximize: async () => win.maximize(),
    unmaximize: async () => win.unmaximize(),
    bringToFront() {
      if (win.isMinimized()) win.restore()
      win.show()
      win.focus()
    },
    close: async () => win.close(),
    destroy: () => win.destroy(),
    // A page that can't be loaded shows the runtime's own error; nothing retries it.
    load: (url) => void win.loadURL(url).catch(() => {}),
    reload: () => page.reload(),
    crashPage: () => page.forcefullyCrashRenderer(),
    send(event, payload) {
      if (!win.isDestroyed() && !page.isDestroyed()) page.send(event, payload)
    },
  }
}

/** The same rules hold for the page and for the windows that it writes itself. */
function guardLinks(page: WebContents, events: WindowEvents): void {
  page.setWindowOpenHandler(({ url }) =>
    events.allowWindow(url)
      ? {
          action: 'allow',
          overrideBrowserWindowOptions: {
            autoHideMenuBar: true,
            webPreferences: { preload: undefined, contextIsolation: true, nodeIntegration: false },
          },
        }
      : { action: 'deny' },
  )
  page.on('will-navigate', (event) => {
    if (!events.allowNavigation(event.url)) event.preventDefault()
  })
  page.on('did-create-window', (child) => guardLinks(child.webContents, events))
}

/** On macOS these keys belong to the menu, and a product without one would lose copy and paste. */
function keepMacKeys(win: BrowserWindow): void {
  const page = win.webContents
  const actions: Record<string, () => void> = {
    c: () => page.copy(),
    x: () => page.cut(),
    v: () => page.paste(),
    a: () => page.selectAll(),
    z: () => page.undo(),
    'shift z': () => page.redo(),
    w: () => win.close(),
    q: () => app.quit(),
  }
  page.on('before-input-event', (event, { type, key, meta, shift, control, alt }) => {
    if (type !== 'keyDown' || !meta || control || alt) return
    const action = actions[`${shift ? 'shift ' : ''}${key.toLowerCase()}`]
    if (!action) return
    event.preventDefault()
    action()
  })
}

/** Electron keeps a page with unsaved work open without a word, so the question is asked here. */
function mayLeave(win: BrowserWindow): boolean {
  const leave = dialog.showMessageBoxSync(win, {
    type: 'question',
    message: 'Leave without saving?',
    detail: 'Changes that you made may not be saved.',
    buttons: ['Leave', 'Stay'],
    defaultId: 1,
    cancelId: 1,
  })
  return leave === 0
}
