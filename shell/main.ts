import { statSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopTargetInfo } from '#desktop/bridge.ts'
import { backendSettings, openBackend } from './backend.ts'
import { explainFailure } from './explainFailure.ts'
import { initHub } from './hub/hub.ts'
import { createMainWindow } from './mainWindow.ts'
import { createApplicationMenu } from './menu.ts'
import { answerPageRequest } from './pageFiles.ts'
import type { Platform } from './platform/platform.ts'
import { createRoutes } from './routes.ts'
import { resolveDesktopTarget } from './target.ts'
import { initAutoUpdater } from './updater.ts'
import { createWindowState } from './windowState.ts'

/** What a page may ask of the system. */
const permissions = new Set([
  'clipboard-read',
  'clipboard-sanitized-write',
  'notifications',
  'media',
  'microphone',
  'camera',
  'audioCapture',
  'videoCapture',
  // A talk fills the screen, ends with Escape, and the screen stays on.
  'fullscreen',
  'keyboardLock',
  'screen-wake-lock',
  // The backend answers on this machine or in the company's network.
  'local-network-access',
  'loopback-network',
  'local-network',
])

/** Runs one product of the suite, from the choice of the product to its open window. */
export async function startShell(platform: Platform): Promise<void> {
  const { env } = process
  const target = resolveDesktopTarget()
  const isPreview = env.ORVANE_DESKTOP_PREVIEW === 'true'
  const isDev = !platform.packaged && !isPreview
  const devServerUrl = isDev ? env.ORVANE_DEV_SERVER_URL || 'http://localhost:8080' : undefined
  const userDataName = env.ORVANE_DESKTOP_USER_DATA_NAME?.trim() || target.userDataName
  const userData = join(platform.appData, userDataName)

  const { productName, appId, protocol, initialRoute } = target
  const icon = join(platform.root, target.icon)
  platform.identify({ productName, appId, protocol, userData, icon })
  if (!(await platform.takeInstanceLock())) {
    platform.exit()
    return
  }

  const routes = createRoutes(target, devServerUrl)
  const windowState = createWindowState(userData, target.window)
  const window = createMainWindow({ platform, target, routes, windowState, devServerUrl })

  function saveWindowState(): void {
    const win = window.current()
    if (win) windowState.saveWindowState(win)
  }

  function quitApplicationWhenWindowsClosed(): void {
    if (platform.os === 'darwin') return
    platform.quit()
    setTimeout(() => platform.exit(), 750)
  }

  platform.handle('app:getVersion', () => platform.version)
  platform.handle(
    'desktop:getTarget',
    (): DesktopTargetInfo => ({ id: target.id, productName, initialRoute, protocol, isDev }),
  )
  platform.handle('window:minimize', () => window.current()?.minimize())
  platform.handle('window:maximize', () => {
    const win = window.current()
    return win?.isMaximized() ? win.unmaximize() : win?.maximize()
  })
  platform.handle('window:close', () => window.current()?.close())
  platform.handle('window:force-close', () => {
    saveWindowState()
    window.current()?.destroy()
    quitApplicationWhenWindowsClosed()
  })
  platform.handle('window:isMaximized', () => window.current()?.isMaximized() ?? false)

  // Links can arrive before any window may be created; the first window follows the last of them.
  let isReady = false
  const builtAt = buildTime(platform.root)
  let offerNewBuild = () => {}
  let firstRoute = routes.getRouteFromCommandLine(process.argv)
  const follow = (route: string | undefined) => {
    if (isReady) window.showRoute(route)
    else firstRoute = route ?? firstRoute
  }
  platform.listen({
    secondInstance(commandLine) {
      follow(routes.getRouteFromCommandLine(commandLine))
      // Whoever starts a product after an update of its sources is led to the window with the old one.
      if (!isDev && buildTime(platform.root) !== builtAt) offerNewBuild()
    },
    openUrl: (url) => follow(routes.getRouteFromProtocolUrl(url)),
    allWindowsClosed: quitApplicationWhenWindowsClosed,
    activate() {
      if (isReady && !window.current()) window.createWindow()
    },
  })

  await platform.ready()
  if (!isDev) {
    const hasFrame = platform.alwaysFrames || target.window.frame !== false
    const settings = findBackend(platform, target.id).then((found) => ({ ...found, hasFrame }))
    settings.catch((error) => platform.fail(explainFailure(error)))
    const page = join(platform.root, 'dist')
    await platform.servePage((url) => answerPageRequest(page, url, settings))
  }
  platform.receiveLinks([`--target=${target.id}`])
  platform.setPermissions((permission) => permissions.has(permission))
  platform.setMenu(target.id === 'orvane' ? createApplicationMenu(productName, platform.os) : null)
  isReady = true
  window.createWindow(firstRoute)
  const surroundings = { platform, target, getMainWindow: window.current }
  ;({ offerNewBuild } = initAutoUpdater({ ...surroundings, saveWindowState }))
  if (target.id === 'hub') initHub(surroundings)
}

/** When the page was last built. */
const buildTime = (root: string) =>
  statSync(join(root, 'dist/index.html'), { throwIfNoEntry: false })?.mtimeMs

/** What the page is told: which product it is, and where its backend answers. */
async function findBackend(platform: Platform, target: string) {
  const { env } = process
  // The hub only installs programs: it has no accounts and no data.
  if (target === 'hub') return { target }
  // A hosted project, when its address is set.
  const { VITE_SUPABASE_URL: url, VITE_SUPABASE_ANON_KEY: anonKey } = env
  if (url && anonKey) return { url, anonKey, publicUrl: env.VITE_PUBLIC_URL, target }
  const { address } = await openBackend({
    ...backendSettings(platform.appData),
    page: join(platform.root, 'dist'),
    target,
  })
  return { ...address, target }
}
