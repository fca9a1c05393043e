import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../bench.ts'

const root = join(import.meta.dirname, '../..')

/** From the command to the line that says where the backend is. */
async function startTime(data: string): Promise<number> {
  const start = performance.now()
  const command = ['backend/main.ts', '--data', data, '--port', '0']
  const backend = spawn(process.execPath, command, {
    cwd: root,
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  await new Promise((ready) => backend.stdout.once('data', ready))
  const time = performance.now() - start
  backend.kill()
  await new Promise((ended) => backend.once('exit', ended))
  return time
}

export default async function benchStart(): Promise<Figure[]> {
  const home = await mkdtemp(join(tmpdir(), 'bench-'))
  const data = join(home, 'data')
  const first = await startTime(data)
  const later = Math.min(await startTime(data), await startTime(data))
  await rm(home, { recursive: true })
  const seconds = (time: number) => `${(time / 1000).toFixed(1)} s`
  return [
    { what: 'The backend, first start', measured: seconds(first), promised: 'within 5 s' },
    { what: 'The backend, later start', measured: seconds(later), promised: 'within 1 s' },
  ]
}
