import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, request, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type AppUpdater, NsisUpdater } from 'electron-updater'
import { ElectronHttpExecutor } from 'electron-updater/out/electronHttpExecutor.js'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdaterEvent, UpdaterState } from '#desktop/bridge.ts'
import { updateComponent } from './platform/electron/updates.ts'
import type { MessageHandler } from './platform/platform.ts'
import { resolveDesktopTarget } from './target.ts'
import { initAutoUpdater, releaseNotesToString } from './updater.ts'

/** The real update component, with Node's requests in place of Electron's. */
class NodeHttpExecutor extends ElectronHttpExecutor {
  override createRequest(options: object, answer: (response: never) => void) {
    return request(options, answer as never) as never
  }
  override addRedirectHandlers() {}
}

const installer = 'a new build '.repeat(10_000)
let folder: string
let feed: Server
let paths: string[]
let sha512: string
let published: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'updates-'))
  paths = []
  published = '1.22.0'
  sha512 = createHash('sha512').update(installer).digest('base64')
  feed = createServer(({ url = '' }, response) => {
    paths.push(url.replace(/\?.*/, ''))
    if (url.includes('.yml')) {
      response.end(`version: ${published}
files:
  - { url: setup.exe, sha512: ${sha512}, size: ${installer.length} }
releaseNotes: Faster`)
    } else if (url.endsWith('setup.exe')) response.end(installer)
    else response.writeHead(404).end()
  }).listen(0, '127.0.0.1')
  await once(feed, 'listening')
})
afterEach(async () => {
  vi.unstubAllEnvs()
  feed.closeAllConnections()
  feed.close()
  await rm(folder, { recursive: true })
})

async function installedBuild({ packaged = true } = {}) {
  await writeFile(join(folder, 'app-update.yml'), 'updaterCacheDirName: updates')
  const adapter = {
    version: '1.21.0',
    name: 'Sharewick',
    isPackaged: true,
    appUpdateConfigPath: join(folder, 'app-update.yml'),
    userDataPath: folder,
    baseCachePath: folder,
    whenReady: async () => {},
    relaunch() {},
    quit() {},
    onQuit() {},
  }
  const updater: AppUpdater = new NsisUpdater(null, adapter)
  Object.assign(updater, { httpExecutor: new NodeHttpExecutor(), logger: null })

  const handlers = new Map<string, MessageHandler>()
  const events: UpdaterEvent[] = []
  const target = resolveDesktopTarget('sharewick')
  const { port } = feed.address() as AddressInfo
  target.release.updateBaseUrl = `http://127.0.0.1:${port}/apps/sharewick`
  const restarts: string[] = []
  const { offerNewBuild } = initAutoUpdater({
    target,
    platform: {
      os: 'win32',
      packaged,
      version: '1.21.0',
      handle: (message, handler) => void handlers.set(message, handler),
      updates: () => updateComponent(updater),
      restart: () => void restarts.push('restart'),
    },
    getMainWindow: () => ({ send: (_, event) => void events.push(event as UpdaterEvent) }),
    saveWindowState() {},
  })
  return {
    offerNewBuild,
    restarts,
    quitAndInstall: () => handlers.get('updater:quit-and-install')?.(undefined),
    types: () => [...new Set(events.map((event) => event.type))],
    check: () => handlers.get('updater:check')?.(undefined),
    state: () => handlers.get('updater:get-state')?.(undefined) as UpdaterState,
  }
}

test('finds and downloads a newer build, and remembers it through later checks', async () => {
  vi.stubEnv('ORVANE_UPDATE_CHANNEL', 'beta')
  const build = await installedBuild()
  expect(build.state()).toMatchObject({ supported: true, state: 'idle', channel: 'beta' })
  expect(build.check()).toEqual({ status: 'checking' })
  await expect.poll(() => build.state().state).toBe('downloaded')
  expect(build.types()).toEqual([
    'checking-for-update',
    'update-available',
    'download-progress',
    'update-downloaded',
  ])
  expect(paths).toContain('/apps/sharewick/beta/win/setup.exe')

  published = '1.20.0'
  build.check()
  await expect.poll(() => build.state().state).toBe('idle')
  expect(build.state().newVersion).toBe('1.22.0')
})

test('discards a damaged build and says so until the next check', async () => {
  sha512 = createHash('sha512').update('something else').digest('base64')
  const build = await installedBuild()
  build.check()
  await expect.poll(() => build.state().state).toBe('error')
  expect(build.state()).toMatchObject({ message: expect.stringContaining('sha512') })
  expect(build.state().newVersion).toBeUndefined()
})

test('a run from sources never asks for updates, and restarts only once they were built anew', async () => {
  const build = await installedBuild({ packaged: false })
  expect(build.check()).toEqual({ status: 'unsupported' })
  expect(build.state()).toMatchObject({ supported: false, state: 'idle' })
  expect(paths).toEqual([])
  build.quitAndInstall()
  expect(build.restarts).toEqual([])
  build.offerNewBuild()
  expect(build.types()).toEqual(['update-downloaded'])
  build.quitAndInstall()
  expect(build.restarts).toEqual(['restart'])
})

test('reads release notes in every form that feeds use', () => {
  expect(releaseNotesToString(['One', { version: '1', note: 'Two' }, '', { note: null }])).toBe(
    'One\nTwo',
  )
  expect(releaseNotesToString({ note: 'alone' })).toBeUndefined()
})
