import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { findChromium } from '../platform/chromium/findChromium.ts'

const { DISPLAY, PATH = '' } = process.env
export const hasVirtualDisplay = PATH.split(delimiter).some((folder) =>
  existsSync(join(folder, 'Xvfb')),
)

/** The desktop that the tests prepare is Linux's, with a screen of its own if there is none. */
export const canOpenDesktop =
  process.platform === 'linux' &&
  findChromium() !== undefined &&
  (Boolean(DISPLAY) || hasVirtualDisplay)

export async function openDisplay(): Promise<{ name: string; close: () => void }> {
  if (DISPLAY) return { name: DISPLAY, close() {} }
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [number] = await once(server.stdout, 'data')
  return { name: `:${String(number).trim()}`, close: () => server.kill() }
}
