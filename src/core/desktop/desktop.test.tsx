// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DesktopBridge, UpdaterEvent } from '#desktop/bridge.ts'
import { guardClose } from './closeGuards.ts'
import { DesktopUpdateToast } from './DesktopUpdateToast.tsx'
import { DesktopWindowControls } from './DesktopWindowControls.tsx'
import { describeUpdateStatus } from './useDesktopUpdater.ts'

const listeners = { maximized: (_: boolean) => {}, update: (_: UpdaterEvent) => {} }
const bridge = {
  minimize: vi.fn(async () => {}),
  maximize: vi.fn(async () => {}),
  forceClose: vi.fn(async () => {}),
  isMaximized: async () => false,
  onMaximizedChange(listener: typeof listeners.maximized) {
    listeners.maximized = listener
    return () => {}
  },
  updater: {
    getState: async () => ({ supported: true, state: 'idle', version: '1.21.0' }),
    quitAndInstall: vi.fn(async () => {}),
    onEvent(listener: typeof listeners.update) {
      listeners.update = listener
      return () => {}
    },
  },
}

beforeEach(() => {
  window.desktopBridge = bridge as unknown as DesktopBridge
})
afterEach(() => {
  cleanup()
  vi.clearAllMocks()
  delete window.desktopBridge
})

it('shows nothing in a web browser', () => {
  delete window.desktopBridge
  const { container } = render([
    <DesktopWindowControls key="controls" />,
    <DesktopUpdateToast key="toast" />,
  ])
  expect(container.childElementCount).toBe(0)
})

it('follows the window, not the click', async () => {
  render(<DesktopWindowControls />)
  await userEvent.click(screen.getByRole('button', { name: 'Maximize' }))
  expect(bridge.maximize).toHaveBeenCalledOnce()
  expect(screen.queryByRole('button', { name: 'Restore' })).toBeNull()
  act(() => listeners.maximized(true))
  expect(screen.getByRole('button', { name: 'Restore' })).toBeDefined()
})

it('closes once, and only when nobody has something to lose', async () => {
  let answer = (_: boolean) => {}
  const guard = vi.fn(() => new Promise<boolean>((done) => (answer = done)))
  const withdraw = guardClose(guard)
  render(<DesktopWindowControls />)
  const close = screen.getByRole<HTMLButtonElement>('button', { name: 'Close' })
  await userEvent.dblClick(close)
  expect(guard).toHaveBeenCalledOnce()
  expect(close.disabled).toBe(true)
  await act(async () => answer(false))
  expect(bridge.forceClose).not.toHaveBeenCalled()
  expect(close.disabled).toBe(false)

  withdraw()
  await userEvent.click(close)
  expect(bridge.forceClose).toHaveBeenCalledOnce()
})

it('shows the download and offers the restart until it is put off', async () => {
  render(<DesktopUpdateToast />)
  const tell = (event: UpdaterEvent) => act(async () => listeners.update(event))
  await tell({ type: 'update-available', payload: { version: '1.22.0' } })
  expect(screen.queryByRole('status')).toBeNull()
  await tell({ type: 'download-progress', payload: { percent: 37.5 } })
  expect(screen.getByRole('status').textContent).toBe('Downloading update 1.22.0...')
  await tell({ type: 'update-downloaded', payload: {} })
  expect(screen.getByText('Update 1.22.0 ready')).toBeDefined()
  await userEvent.click(screen.getByRole('button', { name: 'Restart now' }))
  expect(bridge.updater.quitAndInstall).toHaveBeenCalledOnce()
  await userEvent.click(screen.getByRole('button', { name: 'Later' }))
  await tell({ type: 'update-downloaded', payload: { version: '1.23.0' } })
  expect(screen.queryByRole('status')).toBeNull()
})

it.each([
  ['downloading', '1.22.0', 37.5, undefined, 'Downloading update 1.22.0 (38%)'],
  ['downloading', undefined, undefined, undefined, 'Downloading update (0%)'],
  ['downloaded', undefined, 100, undefined, 'Update ready — restart to install.'],
  ['available', '1.22.0', undefined, undefined, 'Update 1.22.0 found, preparing download…'],
  ['error', undefined, undefined, '', 'Update check failed.'],
  ['idle', '1.22.0', undefined, undefined, 'You are up to date.'],
])('describes %s of %s as one line', (state, version, percent, message, text) => {
  expect(describeUpdateStatus(state, version, percent, message)).toBe(text)
})
