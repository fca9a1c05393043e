/** Starts the built system as a customer would, and asks it for its page and its health. */
import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'

const root = join(import.meta.dirname, '..')
const home = await mkdtemp(join(tmpdir(), 'home-'))
const started = performance.now()

// Without a display the product prints the one address to open.
const env = {
  ...process.env,
  HOME: home,
  XDG_DATA_HOME: join(home, 'data'),
  DISPLAY: '',
  WAYLAND_DISPLAY: '',
}
const product = spawn('npm', ['start'], {
  cwd: root,
  env,
  detached: true,
  stdio: ['ignore', 'pipe', 'inherit'],
})
let printed = ''
product.stdout.on('data', (text) => {
  printed += text
})

async function answeringUrl(): Promise<string> {
  for (let tries = 0; tries < 600; tries += 1) {
    if (product.exitCode !== null) break
    const url = /https?:\/\/[\w.:-]+/.exec(printed)?.[0]
    if (url && (await fetch(`${url}/health`).catch(() => undefined))?.ok) return url
    await pause(200)
  }
  throw new Error(`The product did not start. It printed:\n${printed}`)
}

try {
  const url = await answeringUrl()
  const page = await fetch(`${url}/sharewick`)
  if (!page.ok || !(await page.text()).includes('id="root"'))
    throw new Error(`${url} serves no page`)
  console.log(`Started and answering after ${((performance.now() - started) / 1000).toFixed(1)} s`)
} finally {
  // Everything that it started ends with it.
  if (product.exitCode === null && product.pid) {
    const ended = new Promise((done) => product.once('close', done))
    process.kill(-product.pid, 'SIGINT')
    await ended
  }
  await rm(home, { recursive: true, force: true })
}
