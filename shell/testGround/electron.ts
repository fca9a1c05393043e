/**
 * Stands in for the `electron` module where its runtime can't be had: a staged product runs on it unchanged, and
 * a Chromium without a window shows its page, preload script included.
 */
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { chromium, type Page } from 'playwright'
import { findChromium } from '../platform/chromium/findChromium.ts'
import { servePageOverHttp } from '../platform/chromium/pageServer.ts'

/** What the process that started the product is told once its first page can be read. */
export interface ShownPage {
  /** As the shell tells the page through the bridge. */
  product?: string
  text: string
}

type Answer = (request: Request) => Promise<Response>

const handlers = new Map<string, (event: object, payload: unknown) => unknown>()
const paths: Record<string, string> = { appData: process.env.XDG_CONFIG_HOME ?? tmpdir() }
let serving: { scheme: string; answer: Answer } | undefined

export const app = Object.assign(new EventEmitter(), {
  isPackaged: false,
  getVersion: () => '1.0.0',
  getName: () => 'Stand-in',
  getPath: (name: string) => paths[name],
  setPath(name: string, path: string) {
    paths[name] = path
  },
  getAppPath: () => process.argv[2],
  setName() {},
  setAppUserModelId() {},
  setAsDefaultProtocolClient: () => true,
  requestSingleInstanceLock: () => true,
  whenReady: async () => {},
  quit: () => process.exit(),
  exit: (code?: number) => process.exit(code),
})

export const protocol = {
  registerSchemesAsPrivileged() {},
  handle(scheme: string, answer: Answer) {
    serving = { scheme, answer }
  },
}

export const ipcMain = {
  handle: (message: string, handler: (event: object, payload: unknown) => unknown) =>
    void handlers.set(message, handler),
}

export const dialog = {
  showErrorBox: (title: string, message: string) => console.error(`${title}: ${message}`),
  showMessageBoxSync: () => 0,
}
export const Menu = { buildFromTemplate: (menu: unknown) => menu, setApplicationMenu() {} }
export const screen = { getAllDisplays: () => [] }
export const session = {
  defaultSession: { setPermissionRequestHandler() {}, setPermissionCheckHandler() {} },
}
export const shell = { openExternal: async () => {}, openPath: async () => '' }

interface WindowOptions {
  width: number
  height: number
  webPreferences: { preload: string }
}

export class BrowserWindow extends EventEmitter {
  webContents = Object.assign(new EventEmitter(), {
    setWindowOpenHandler() {},
    isDestroyed: () => false,
    send() {},
  })
  private page: Promise<Page>

  constructor({ width, height, webPreferences }: WindowOptions) {
    super()
    this.page = openPage({ width, height }, webPreferences.preload)
  }

  async loadURL(url: string): Promise<void> {
    if (!serving) throw new Error(`Nothing serves ${url}`)
    const { scheme, answer } = serving
    const origin = new URL(url).href.slice(0, `${scheme}://desktop`.length)
    const served = await servePageOverHttp(paths.userData ?? '', origin, (address) =>
      answer(new Request(address)),
    )
    const page = await this.page
    await page.goto(served + url.slice(origin.length))
    this.emit('ready-to-show')
    // The page that waits for the backend has no such element.
    await page.locator('#root :is(h1, h2, form)').first().waitFor()
    const target = await page.evaluate(() => window.desktopBridge?.getDesktopTarget())
    const shown: ShownPage = {
      product: target?.productName,
      text: await page.locator('#root').innerText(),
    }
    process.send?.(shown)
  }

  getNormalBounds = () => ({ x: 0, y: 0, width: 0, height: 0 })
  isMaximized = () => true
  isMinimized = () => false
  isDestroyed = () => false
  removeMenu() {}
  show() {}
  maximize() {}
}

async function openPage(viewport: { width: number; height: number }, preload: string) {
  // Else the browser would keep the signal that ends the product to itself.
  const browser = await chromium.launch({ executablePath: findChromium(), handleSIGTERM: false })
  const page = await browser.newPage({ viewport })
  page.on('pageerror', (error) => console.error(error))
  await page.exposeFunction('askShell', (message: string, payload: unknown) =>
    handlers.get(message)?.({ senderFrame: { parent: null } }, payload),
  )
  await page.addInitScript(`(() => {
    const contextBridge = { exposeInMainWorld: (name, value) => { window[name] = value } }
    const ipcRenderer = { invoke: window.askShell, on() {}, off() {} }
    const require = () => ({ contextBridge, ipcRenderer })
    const process = { platform: '${process.platform}' }
    ${readFileSync(preload, 'utf8')}
  })()`)
  return page
}
