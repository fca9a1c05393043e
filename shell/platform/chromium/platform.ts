/** The platform for places without Electron's runtime: an installed Chromium shows the page. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { rendererHost, withoutLinks } from '../../routes.ts'
import type { AppEvents, Identity, MessageHandler, Platform } from '../platform.ts'
import { appDataFolder } from './appDataFolder.ts'
import { buildPageScript } from './buildPageScript.ts'
import { claimFolder } from './claimFolder.ts'
import { findChromium } from './findChromium.ts'
import { openFirstWindow } from './openFirstWindow.ts'
import { openOnSystem } from './openOnSystem.ts'
import { servePageOverHttp } from './pageServer.ts'
import { receiveLinksOnLinux } from './receiveLinksOnLinux.ts'
import { type FirstWindow, steerWindow } from './window.ts'

export function createChromiumPlatform(): Platform {
  const root = join(import.meta.dirname, '../../..')
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  const handlers = new Map<string, MessageHandler>()
  const pageScript = buildPageScript()
  let identity: Identity
  let events: AppEvents
  /** Each window has a Chromium of its own, and the first one is started before its place is known. */
  let next: Promise<FirstWindow> | undefined
  let current: FirstWindow | undefined
  let schemeOrigin = ''
  /** Where the page is served in place of the scheme. */
  let httpOrigin = ''
  const toHttp = (url: string) => moveOrigin(url, schemeOrigin, httpOrigin)
  const toScheme = (url: string) => moveOrigin(url, httpOrigin, schemeOrigin)

  async function start(): Promise<FirstWindow> {
    const executable = findChromium()
    if (!executable) throw new Error('No Chromium is installed')
    const { productName, userData } = identity
    current = await openFirstWindow(executable, join(userData, 'chromium'), productName)
    return current
  }

  function quit(): void {
    current?.browser.send('Browser.close').catch(() => {})
    current?.browser.exited.then(() => process.exit())
  }

  return {
    os: process.platform,
    packaged: false,
    version,
    root,
    appData: appDataFolder(),
    alwaysFrames: true,

    identify(product) {
      identity = product
      schemeOrigin = `${product.protocol}://${rendererHost}`
    },
    async takeInstanceLock() {
      const { server, holder } = await claimFolder(identity.userData)
      if (holder) {
        holder.end(JSON.stringify(process.argv))
        await once(holder, 'close')
        return false
      }
      server.unref().on('connection', async (visitor) => {
        const commandLine = await text(visitor).catch(() => '')
        if (commandLine) events.secondInstance(JSON.parse(commandLine))
      })
      return true
    },
    listen(listeners) {
      events = listeners
    },
    handle: (message, handler) => void handlers.set(message, handler),
    async ready() {
      next = start()
      await next
    },

    async servePage(answer) {
      httpOrigin = await servePageOverHttp(identity.userData, schemeOrigin, async (url) =>
        // In the task bar, a window has the icon of its page.
        url.endsWith('/favicon.svg') ? new Response(await readFile(identity.icon)) : answer(url),
      )
    },
    receiveLinks(args) {
      const command = [process.execPath, process.argv[1] ?? '', ...args]
      if (process.platform === 'linux') receiveLinksOnLinux(identity, command)
    },
    // Chromium's own shortcuts do what the menu would.
    setMenu() {},
    setPermissions(isAllowed) {
      const permissions = Object.entries(permissionNames)
        .filter(([permission]) => isAllowed(permission))
        .map(([, name]) => name)
      const grant = { origin: httpOrigin || undefined, permissions }
      current?.browser.send('Browser.grantPermissions', grant).catch(() => {})
    },
    displays: () => current?.displays ?? [],
    openWindow(options, windowEvents) {
      const opening = next ?? start()
      next = undefined
      const page = { script: pageScript, handlers }
      const win = steerWindow(opening, page, options, {
        ...windowEvents,
        allowWindow: (url) => windowEvents.allowWindow(toScheme(url)),
        allowNavigation: (url) => windowEvents.allowNavigation(toScheme(url)),
        closed() {
          windowEvents.closed()
          events.allWindowsClosed()
          // On macOS too: there is no icon in the dock that could open another window.
          quit()
        },
      })
      return { ...win, load: (url) => win.load(toHttp(url)) }
    },

    openOutside: openOnSystem,
    openPath: (path) => openOnSystem(path).then(() => '', String),
    updates() {
      throw new Error('A run from sources has no updates')
    },
    quit,
    restart() {
      const args = withoutLinks(process.argv.slice(1))
      // Not before: the new one would find this one, and give way to it.
      process.once('exit', () => {
        spawn(process.execPath, args, { detached: true, stdio: 'ignore' }).unref()
      })
      quit()
    },
    exit: () => process.exit(),
    fail(message) {
      console.error(message)
      process.exit(1)
    },
  }
}

/** Chromium's names for what a page may ask for; it refuses the page whatever isn't granted. */
const permissionNames = {
  'clipboard-read': 'clipboardReadWrite',
  'clipboard-sanitized-write': 'clipboardSanitizedWrite',
  notifications: 'notifications',
  microphone: 'audioCapture',
  camera: 'videoCapture',
}

const moveOrigin = (url: string, from: string, to: string) =>
  url === from || url.startsWith(`${from}/`) ? to + url.slice(from.length) : url
