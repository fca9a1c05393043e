/**
 * Opens a product in its window: Electron's, else an installed Chromium's. Without a display it serves
 * the same page to a browser.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { servePage as serveBuiltPage } from '../backend/servePage.ts'
import { backendSettings, openBackend } from '../shell/backend.ts'
import { explainFailure } from '../shell/explainFailure.ts'
import { appDataFolder } from '../shell/platform/chromium/appDataFolder.ts'
import { findChromium } from '../shell/platform/chromium/findChromium.ts'
import { noWindowCode } from '../shell/platform/chromium/openFirstWindow.ts'
import type { ResolvedTarget } from '../shell/target.ts'
import { buildPage, pageSources } from './buildPage.ts'
import { findElectron } from './findElectron.ts'
import { readOptions } from './options.ts'
import { stageApp } from './stageApp.ts'
import { whenChanged } from './whenChanged.ts'

const root = join(import.meta.dirname, '..')
const { env } = process

async function start(): Promise<void> {
  const { target, port, help } = readOptions()
  if (help) {
    console.log(
      'npm start -- [--target=sharewick|orvane|fiscora] [--port=8080]\n' +
        'Another data folder, for trying something out: BACKEND_DATA=<folder> npm start',
    )
    return
  }
  if (port) env.BACKEND_PORT = port

  await buildPage()
  const hasDisplay = process.platform !== 'linux' || env.DISPLAY || env.WAYLAND_DISPLAY
  if (!hasDisplay || !(await openWindow(target))) await servePage(target)
}

/** True once the product's window has been closed; false when there can be none here. */
async function openWindow(target: ResolvedTarget): Promise<boolean> {
  const shellArgs = [`--target=${target.id}`, ...process.argv.slice(2)]
  const electron = await findElectron()
  if (electron) {
    const folder = join(root, '.cache', target.id)
    const sources = [...pageSources, 'shell/**/*.*', 'backend/**/*.*', 'supabase/functions/**/*.*']
    await whenChanged(target.id, { sources, result: folder }, () => stageApp(target, folder))
    // The built page, as an installed product shows it.
    env.ORVANE_DESKTOP_PREVIEW = 'true'
    const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : []
    if (await run(electron, [...sandbox, folder, ...shellArgs])) return true
  }
  if (!findChromium()) return false
  const shell = join(root, 'shell/platform/chromium/main.ts')
  return run(process.execPath, [shell, ...shellArgs])
}

/** Runs a window's program until it ends; false when it could not open one. */
async function run(command: string, args: string[]): Promise<boolean> {
  const child = spawn(command, args, { stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => child.kill(signal))
  }
  const [code, signal] = await once(child, 'exit')
  // Electron's sandbox crashes on systems that don't allow it.
  if (code === noWindowCode || signal === 'SIGTRAP' || signal === 'SIGABRT') return false
  process.exitCode = code ?? (signal === 'SIGKILL' || signal === 'SIGSEGV' ? 1 : 0)
  return true
}

async function servePage({ id, productName, initialRoute }: ResolvedTarget): Promise<void> {
  if (id === 'hub') throw new Error(`${productName} needs a display and a Chromium or Electron.`)
  const page = join(root, 'dist')
  const settings = backendSettings(appDataFolder())
  const { VITE_SUPABASE_URL: url, VITE_SUPABASE_ANON_KEY: anonKey, VITE_PUBLIC_URL } = env
  // A hosted project, when its address is set: this machine serves the page alone.
  const hosted = url && anonKey && { url, anonKey, publicUrl: VITE_PUBLIC_URL ?? url, target: id }
  const { address, close } = hosted
    ? await serveBuiltPage(page, hosted, settings.port).then(({ url, stop }) => ({
        address: url,
        close: stop,
      }))
    : await openBackend({ ...settings, page, target: id }).then((own) => ({
        address: own.pageUrl ?? own.address.url,
        close: own.close,
      }))
  console.log(`${productName} is ready. Open ${new URL(initialRoute, address)} in a browser.`)
  // A backend that ends without being told to has failed.
  process.exitCode = 1
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => close().then(() => process.exit(0)))
  }
}

start().catch((error) => {
  console.error(explainFailure(error))
  process.exit(1)
})
