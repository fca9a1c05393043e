import { spawn } from 'node:child_process'
import { once } from 'node:events'

/** The screen that the tests run on: the user's own, else a virtual one. */
export async function openDisplay(): Promise<{ name: string; close: () => void }> {
  if (process.env.DISPLAY) return { name: process.env.DISPLAY, close() {} }
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [number] = await once(server.stdout, 'data')
  return { name: `:${String(number).trim()}`, close: () => server.kill() }
}
