import { createHash } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { HubProgressEvent } from '#desktop/bridge.ts'
import { makerDomain, releaseOrigin } from '#desktop/origins.ts'
import type { MessageHandler } from '../platform/platform.ts'
import { initHub } from './hub.ts'

/**
 * A Windows whose programs are shell scripts: the registry query prints a file, installers and
 * uninstallers change that file. Everything between them is the real hub.
 */
let windows: string
let releases: Server
const handlers = new Map<string, MessageHandler>()
const opened: string[] = []
const progress = new EventEmitter()
let events: HubProgressEvent[]
const served = new Map<string, { body: string; location?: string; stall?: boolean }>()

const ask = async (message: string, payload?: unknown) => handlers.get(message)?.(payload)
const untilEnd = async (appId: string) => {
  const ends = ['done', 'error', 'cancelled', 'uninstalled']
  for (;;) {
    const end = events.find((event) => event.appId === appId && ends.includes(event.phase))
    if (end) return end
    await once(progress, 'event')
  }
}
const phases = (appId: string) => [
  ...new Set(events.filter((event) => event.appId === appId).map((event) => event.phase)),
]

function publish(id: string, body: string, { url = `/files/${id}.exe`, damaged = false } = {}) {
  served.set(new URL(url, releaseOrigin).pathname, { body: damaged ? `${body}# changed` : body })
  const sha512 = createHash('sha512').update(body).digest('base64')
  const installers = [{ arch: 'x64', url, sha512, size: body.length }]
  const channels = { stable: { version: '1.2.0', platforms: { win: { installers } } } }
  return { id, productName: `App ${id}`, channels }
}

const installer = (id: string) => `#!/bin/sh
echo "$1" > "${windows}/flags-${id}"
mkdir -p "${windows}/${id}"
printf '#!/bin/sh\\ntouch "${windows}/${id}/started"\\n' > "${windows}/${id}/App ${id}.exe"
printf '#!/bin/sh\\n: > "${windows}/registry.txt"\\n' > "${windows}/${id}/unins000.exe"
chmod +x "${windows}/${id}"/*
cat >> "${windows}/registry.txt" <<END
HKEY_CURRENT_USER\\Software\\${id}
    DisplayName    REG_SZ    App ${id} 1.2.0
    DisplayVersion    REG_SZ    1.2.0
    UninstallString    REG_SZ    "${windows}/${id}/unins000.exe"
END
`

beforeAll(async () => {
  windows = await mkdtemp(join(tmpdir(), 'windows-'))
  await mkdir(join(windows, 'System32'))
  const reg = `#!/bin/sh\ncase "$2" in HKCU*) cat "${windows}/registry.txt";; *) exit 1;; esac\n`
  await writeFile(join(windows, 'System32/reg.exe'), reg, { mode: 0o755 })
  vi.stubEnv('SystemRoot', windows)
  vi.stubEnv('TMPDIR', windows)

  releases = createServer((request, response) => {
    const file = served.get(request.url ?? '')
    if (!file) response.writeHead(404).end()
    else if (file.location) response.writeHead(302, { location: file.location }).end()
    else if (file.stall) response.writeHead(200).write(file.body)
    else response.end(file.body)
  }).listen(0, '127.0.0.1')
  await once(releases, 'listening')
  const local = `http://127.0.0.1:${(releases.address() as AddressInfo).port}`

  initHub({
    platform: {
      os: 'win32',
      handle: (message, handler) => void handlers.set(message, handler),
      openPath: async () => '',
      openOutside: async (url) => void opened.push(url),
    },
    target: { id: 'hub' },
    getMainWindow: () => ({
      send(_, event) {
        events.push(event as HubProgressEvent)
        progress.emit('event')
      },
    }),
    // The release server under its public name, without its certificate.
    async request(input, init) {
      const response = await fetch(String(input).replace(releaseOrigin, local), init)
      const url = response.url.replace(local, releaseOrigin)
      return Object.defineProperty(response, 'url', { value: url })
    },
  })
})
afterAll(async () => {
  vi.unstubAllEnvs()
  releases.closeAllConnections()
  releases.close()
  await rm(windows, { recursive: true })
})
beforeEach(async () => {
  events = []
  served.clear()
  await writeFile(join(windows, 'registry.txt'), '')
})

async function offer(...apps: ReturnType<typeof publish>[]) {
  served.set('/apps.json', { body: JSON.stringify(apps) })
  return ask('hub:catalog', { forceRefresh: true })
}

test('installs, opens and removes an app', async () => {
  const app = publish('ledger', installer('ledger'))
  expect(await offer(app)).toEqual({ apps: [app] })
  expect(await ask('hub:install', { appId: 'ledger' })).toEqual({ queued: true })
  expect(await untilEnd('ledger')).toEqual({ appId: 'ledger', phase: 'done' })
  expect(phases('ledger')).toEqual(['downloading', 'verifying', 'installing', 'done'])
  expect(readFileSync(join(windows, 'flags-ledger'), 'utf8')).toBe('/S\n')
  expect(readdirSync(join(windows, 'orvane-hub'))).toEqual([])
  expect(await ask('hub:installed')).toMatchObject({ ledger: { version: '1.2.0' } })

  await ask('hub:launch', { appId: 'ledger' })
  await expect.poll(() => existsSync(join(windows, 'ledger/started'))).toBe(true)

  events = []
  await ask('hub:uninstall', { appId: 'ledger' })
  expect((await untilEnd('ledger')).phase).toBe('uninstalled')
  expect(await ask('hub:installed')).toEqual({})
})

test.each([
  ['a damaged download', { damaged: true }, 'Installer checksum mismatch; download discarded'],
  ['another host', { url: 'https://example.com/a.exe' }, `outside the ${makerDomain} domain`],
  ['a look-alike host', { url: `https://evil${makerDomain}/a.exe` }, 'outside the'],
  ['an open connection', { url: `http://${makerDomain}/a.exe` }, 'outside the'],
])('never runs %s', async (_, how, message) => {
  await offer(publish('bad', `#!/bin/sh\ntouch "${windows}/was-run"\n`, how))
  await ask('hub:install', { appId: 'bad' })
  const end = await untilEnd('bad')
  expect(end).toMatchObject({ phase: 'error', message: expect.stringContaining(message) })
  expect(existsSync(join(windows, 'was-run'))).toBe(false)
  expect(existsSync(join(windows, 'orvane-hub/bad.exe'))).toBe(false)
})

test('never follows a release that was moved to another host', async () => {
  await offer(publish('moved', installer('moved')))
  const { port } = releases.address() as AddressInfo
  served.set('/files/moved.exe', { body: '', location: `http://localhost:${port}/copy.exe` })
  served.set('/copy.exe', { body: installer('moved') })
  await ask('hub:install', { appId: 'moved' })
  expect((await untilEnd('moved')).message).toContain('outside the')
})

test('runs one job at a time, and both waiting and downloading ones can be cancelled', async () => {
  await offer(publish('slow', installer('slow')), publish('next', installer('next')))
  served.set('/files/slow.exe', { body: 'first part', stall: true })
  await ask('hub:install', { appId: 'slow' })
  await ask('hub:install', { appId: 'slow' })
  await ask('hub:install', { appId: 'next' })
  await expect.poll(() => events.some((event) => event.transferred)).toBe(true)
  expect(phases('next')).toEqual(['queued'])
  expect(await ask('hub:cancel', { appId: 'next' })).toEqual({ cancelled: true })
  expect(await ask('hub:cancel', { appId: 'slow' })).toEqual({ cancelled: true })
  expect((await untilEnd('slow')).phase).toBe('cancelled')
  expect(events.filter((event) => event.phase === 'cancelled')).toHaveLength(2)
  expect(existsSync(join(windows, 'orvane-hub/slow.exe'))).toBe(false)
  await expect.poll(() => ask('hub:cancel', { appId: 'slow' })).toEqual({ cancelled: false })
})

test.each([
  ['hub:install', { appId: 'Ledger' }, 'Invalid app id'],
  ['hub:uninstall', { appId: 'hub' }, 'Orvane Hub cannot uninstall itself'],
  ['hub:launch', { appId: 'ledger' }, '"ledger" is not installed'],
  ['hub:open-page', { url: 'nowhere' }, 'Invalid URL'],
  ['hub:open-page', { url: `http://${makerDomain}/` }, `Only https://*.${makerDomain} pages`],
])('%s refuses %j', async (message, payload, error) => {
  await expect(ask(message, payload)).rejects.toThrow(error)
})

test('opens the pages of the maker', async () => {
  await ask('hub:open-page', { url: `https://www.${makerDomain}/ledger` })
  expect(opened).toEqual([`https://www.${makerDomain}/ledger`])
})
