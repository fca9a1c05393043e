/** A process for the test of a full disk: the backend is killed on one, and starts again there, to read. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'

const [, , disk = ''] = process.argv
const command = ['../main.ts', '--data', join(disk, 'data'), '--port', '0', '--print-keys']

async function start() {
  const backend = spawn(process.execPath, command, {
    cwd: import.meta.dirname,
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [line] = await Promise.race([once(backend.stdout, 'data'), once(backend, 'exit')])
  if (backend.exitCode !== null) throw new Error('The backend did not start.')
  const { url, anonKey } = JSON.parse(`${line}`) as { url: string; anonKey: string }
  const ask = async (path: string, token = anonKey, body?: object) =>
    fetch(`${url}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: {
        apikey: anonKey,
        authorization: `Bearer ${token}`,
        'content-type': 'application/json',
      },
      body: body && JSON.stringify(body),
    })
  const kill = async () => {
    backend.kill('SIGKILL')
    await once(backend, 'exit')
  }
  return { ask, kill }
}

let backend = await start()
const person = { email: 'ann@example.com', password: 'correct horse' }
const answer = await backend.ask('/auth/v1/signup', undefined, person)
const session = (await answer.json()) as { access_token: string; refresh_token: string }
try {
  for (;;) writeFileSync(join(disk, 'filler'), Buffer.alloc(100_000), { flag: 'a' })
} catch {}
const seen: unknown[] = []
// More than once: each start needs some room of its own.
for (let i = 0; i < 3; i += 1) {
  await backend.kill()
  backend = await start()
  const renewed = await backend.ask('/auth/v1/token?grant_type=refresh_token', undefined, session)
  const { access_token } = (await renewed.json()) as { access_token: string }
  const read = await backend.ask('/rest/v1/profiles?select=email', access_token)
  const written = await backend.ask('/rest/v1/workspaces', access_token, { name: 'More' })
  seen.push([await read.json(), written.status])
}
await backend.kill()
console.log(JSON.stringify(seen))
