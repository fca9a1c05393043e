/** Electron's side of the platform: a thin translation, without rules of its own. */
import { join, resolve } from 'node:path'
import {
  app,
  dialog,
  ipcMain,
  Menu,
  type MenuItemConstructorOptions,
  protocol,
  screen,
  session,
  shell,
} from 'electron'
import electronUpdater from 'electron-updater'
import { withoutLinks } from '../../routes.ts'
import type { Identity, MenuItem, Platform } from '../platform.ts'
import { updateComponent } from './updates.ts'
import { openElectronWindow } from './window.ts'

let identity: Identity

export const electronPlatform: Platform = {
  os: process.platform,
  packaged: app.isPackaged,
  version: app.getVersion(),
  root: join(import.meta.dirname, '..'),
  appData: app.getPath('appData'),
  alwaysFrames: false,

  identify(product) {
    identity = product
    app.setName(product.productName)
    app.setPath('userData', product.userData)
    if (process.platform === 'win32') app.setAppUserModelId(product.appId)
    protocol.registerSchemesAsPrivileged([
      {
        scheme: product.protocol,
        privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true },
      },
    ])
  },
  takeInstanceLock: async () => app.requestSingleInstanceLock(),
  listen(events) {
    app.on('second-instance', (_, commandLine) => events.secondInstance(commandLine))
    app.on('open-url', (event, url) => {
      event.preventDefault()
      events.openUrl(url)
    })
    app.on('window-all-closed', events.allWindowsClosed)
    app.on('activate', events.activate)
  },
  handle(message, handler) {
    ipcMain.handle(message, (event, payload) => {
      // Frames inside the page and windows that it writes itself have no say over the shell.
      if (event.senderFrame?.parent !== null) throw new Error('Only the page itself may ask this')
      return handler(payload)
    })
  },
  ready: () => app.whenReady(),

  servePage: (answer) => protocol.handle(identity.protocol, (request) => answer(request.url)),
  receiveLinks(developmentArguments) {
    if (!process.defaultApp) app.setAsDefaultProtocolClient(identity.protocol)
    else {
      const entry = resolve(process.argv[1] ?? app.getAppPath())
      const args = [entry, ...developmentArguments]
      app.setAsDefaultProtocolClient(identity.protocol, process.execPath, args)
    }
  },
  setMenu: (menu) =>
    Menu.setApplicationMenu(menu && Menu.buildFromTemplate(menu.map(toElectronItem))),
  setPermissions(isAllowed) {
    session.defaultSession.setPermissionRequestHandler((_, permission, decide) =>
      decide(isAllowed(permission)),
    )
    session.defaultSession.setPermissionCheckHandler((_, permission) => isAllowed(permission))
  },
  displays: () => screen.getAllDisplays().map((display) => display.bounds),
  openWindow: openElectronWindow,

  openOutside: (url) => shell.openExternal(url),
  openPath: (path) => shell.openPath(path),
  updates: () => updateComponent(electronUpdater.autoUpdater),
  quit: () => app.quit(),
  restart() {
    app.relaunch({ args: withoutLinks(process.argv.slice(1)) })
    app.quit()
  },
  exit: () => app.exit(0),
  fail(message) {
    dialog.showErrorBox(`${app.getName()} can't start`, message)
    app.exit(1)
  },
}

function toElectronItem(item: MenuItem): MenuItemConstructorOptions {
  if (item === 'separator') return { type: 'separator' }
  if ('role' in item) return { role: item.role }
  return { label: item.label, submenu: item.items.map(toElectronItem) }
}
