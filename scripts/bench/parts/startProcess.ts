/*
 * Runs the backend as a child process on a data folder and gives back its address, its key and a
 * way to end it. Callers may start it again on the same folder once stop has resolved.
 */
import { spawn } from 'node:child_process'
import { join } from 'node:path'

const root = join(import.meta.dirname, '../../..')

/** The backend as people run it, in a process of its own. */
export async function startProcess(data: string, env: Record<string, string> = {}) {
  const command = ['backend/main.ts', '--data', data, '--port', '0', '--print-keys']
  const backend = spawn(process.execPath, command, {
    cwd: root,
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // The port is chosen by the system, so the address comes from the first output, which must be
  // one JSON object.
  const line = await new Promise<string>((done) =>
    backend.stdout.once('data', (text) => done(`${text}`)),
  )
  const { url, anonKey } = JSON.parse(line) as { url: string; anonKey: string }
  const stop = async (signal: 'SIGTERM' | 'SIGKILL' = 'SIGTERM') => {
    // Listens before sending the signal, so that a quick exit isn't missed.
    const ended = new Promise((done) => backend.once('exit', done))
    backend.kill(signal)
    await ended
  }
  return { url, anonKey, stop }
}
