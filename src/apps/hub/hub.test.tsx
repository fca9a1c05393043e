// @vitest-environment jsdom
import { act, cleanup, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '#core/data/queries.ts'
import type { DesktopBridge, HubProgressEvent, InstalledApp } from '#desktop/bridge.ts'
import type { HubCatalogApp } from '#desktop/hub/shared/catalog.ts'
import { appStatus } from './appStatus.ts'
import { HubApp } from './HubApp.tsx'

const app: HubCatalogApp = {
  id: 'fiscora',
  productName: 'Fiscora',
  channels: {
    stable: {
      version: '1.3.0',
      platforms: { win: { installers: [{ arch: 'x64', url: '', sha512: '', size: 98_000_000 }] } },
    },
  },
}

it.each<[string, InstalledApp | undefined, Partial<HubCatalogApp>, string, object]>([
  ['a new app', undefined, {}, 'win32', { text: 'Version 1.3.0 · 98 MB', action: 'install' }],
  ['a planned app', undefined, { status: 'planned' }, 'win32', { text: 'Not available yet' }],
  ['an app that the hub cannot install here', undefined, {}, 'linux', { action: 'visit' }],
  ['a current app', { version: '1.3' }, {}, 'win32', { action: 'open', more: ['remove'] }],
  ['a current app on macOS', { version: '1.3' }, {}, 'darwin', { action: 'open', more: [] }],
  ['an app of unknown age', { version: null }, {}, 'win32', { text: 'Installed', action: 'open' }],
  [
    'an older app',
    { version: '1.2.9' },
    {},
    'win32',
    { text: 'Update from 1.2.9 to 1.3.0 · 98 MB', action: 'update', more: ['open', 'remove'] },
  ],
])('offers the step that makes sense for %s', (_, installed, change, platform, status) => {
  expect(appStatus({ ...app, ...change }, installed, undefined, platform)).toMatchObject(status)
})

let installed: Record<string, InstalledApp>
let tell: (event: HubProgressEvent) => void
const hub = {
  catalog: async () => ({ apps: [app, { ...app, id: 'hub', productName: 'Orvane Hub' }] }),
  installed: async () => installed,
  install: vi.fn(async () => ({ queued: true })),
  cancel: vi.fn(async () => ({ cancelled: true })),
  launch: vi.fn(async () => {
    throw new Error('Could not locate the app executable')
  }),
  onProgress(listener: typeof tell) {
    tell = (event) => act(() => listener(event))
    return () => {}
  },
}

beforeEach(() => {
  installed = {}
  const bridge = { platform: 'win32', hub, isMaximized: async () => false }
  window.desktopBridge = bridge as unknown as DesktopBridge
})
afterEach(() => {
  cleanup()
  delete window.desktopBridge
})

it('says so when it cannot find out what is installed, and tries again', async () => {
  const scan = vi.spyOn(hub, 'installed').mockRejectedValueOnce(new Error('No access'))
  render(<HubApp />)
  expect((await screen.findByRole('alert')).textContent).toContain('No access')
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect(await screen.findByRole('listitem')).toBeDefined()
  scan.mockRestore()
  queryClient.clear()
})

it('installs an app, tells how far it is and what went wrong', async () => {
  render(<HubApp />)
  const row = within(await screen.findByRole('listitem'))
  await userEvent.click(row.getByRole('button', { name: 'Install' }))
  expect(hub.install).toHaveBeenCalledWith('fiscora')
  const fiscora = { appId: 'fiscora' }
  tell({ ...fiscora, phase: 'downloading', percent: 50, transferred: 49e6, total: 98e6 })
  expect(row.getByText('Downloading, 49 MB of 98 MB')).toBeDefined()
  await userEvent.click(row.getByRole('button', { name: 'Cancel' }))
  expect(hub.cancel).toHaveBeenCalledWith('fiscora')

  tell({ ...fiscora, phase: 'error', message: 'Installer exited with code 3' })
  expect(row.getByRole('alert').textContent).toBe(
    'Fiscora could not be installed. Installer exited with code 3',
  )
  await userEvent.click(row.getByRole('button', { name: 'Try again' }))
  expect(row.queryByRole('alert')).toBeNull()

  installed = { fiscora: { version: '1.3.0' } }
  tell({ ...fiscora, phase: 'done' })
  await userEvent.click(await row.findByRole('button', { name: 'Open' }))
  expect(row.getByRole('alert').textContent).toContain('Fiscora could not be opened.')
})
