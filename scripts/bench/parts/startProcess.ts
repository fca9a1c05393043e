import { spawn } from 'node:child_process'
import { join } from 'node:path'

const root = join(import.meta.dirname, '../../..')

/** The backend as people run it, in a process of its own. */
export async function startProcess(data: string) {
  const command = ['backend/main.ts', '--data', data, '--port', '0', '--print-keys']
  const backend = spawn(process.execPath, command, {
    cwd: root,
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const line = await new Promise<string>((done) =>
    backend.stdout.once('data', (text) => done(`${text}`)),
  )
  const { url, anonKey } = JSON.parse(line) as { url: string; anonKey: string }
  const stop = async () => {
    backend.kill()
    await new Promise((ended) => backend.once('exit', ended))
  }
  return { url, anonKey, stop }
}
