/** All tests: rules, the backend, and journeys through the built system in a real browser. */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { findChromium } from '../shell/platform/chromium/findChromium.ts'
import { hasVirtualDisplay } from '../shell/testGround/display.ts'

const root = join(import.meta.dirname, '..')
const bin = join(root, 'node_modules/.bin')
const run = (command: string, args: string[], env = {}) =>
  spawnSync(command, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } })
    .status ?? 1

/**
 * The journeys need a browser, and the desktop window a display: the system's own packages where root
 * can install them, else Playwright's browser.
 */
function ensureBrowser() {
  const canInstall = process.platform === 'linux' && process.getuid?.() === 0
  const missing = [
    ...(findChromium() ? [] : ['chromium', 'fonts-liberation']),
    ...(hasVirtualDisplay ? [] : ['xvfb']),
  ]
  if (canInstall && missing.length > 0) {
    console.log('Installing a browser. This happens once.')
    const quiet = { DEBIAN_FRONTEND: 'noninteractive' }
    run('apt-get', ['update', '-qq'], quiet)
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], quiet)
  }
  if (findChromium() || run(join(bin, 'playwright'), ['install', 'chromium']) === 0) return
  console.error(
    'No browser could be installed. Install Chromium, or name one in CHROMIUM_PATH, and try again.',
  )
  process.exit(1)
}

ensureBrowser()
const types = run(process.execPath, ['scripts/generateTypes.ts'])
process.exit(types || run(join(bin, 'vitest'), ['run', ...process.argv.slice(2)]))
