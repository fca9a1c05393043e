/** All tests: rules, the backend, and journeys through the built system in a real browser. */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { findChromium } from '../shell/platform/chromium/findChromium.ts'

const root = join(import.meta.dirname, '..')
const bin = join(root, 'node_modules/.bin')
const run = (command: string, args: string[], env = {}) =>
  spawnSync(command, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } })
    .status ?? 1

/** The journeys need a browser: the system's own where root can install it, else Playwright's. */
function ensureBrowser() {
  if (findChromium()) return
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' }
  if (process.platform === 'linux' && process.getuid?.() === 0) {
    console.log('Installing a browser. This happens once.')
    run('apt-get', ['update', '-qq'], quiet)
    const packages = ['chromium', 'xvfb', 'fonts-liberation']
    if (
      run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], quiet) === 0
    )
      return
  }
  if (run(join(bin, 'playwright'), ['install', 'chromium']) === 0) return
  console.error(
    'No browser could be installed. Install Chromium, or name one in CHROMIUM_PATH, and try again.',
  )
  process.exit(1)
}

ensureBrowser()
const types = run(process.execPath, ['scripts/generateTypes.ts'])
process.exit(types || run(join(bin, 'vitest'), ['run', ...process.argv.slice(2)]))
