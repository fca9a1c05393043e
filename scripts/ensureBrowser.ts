import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { findChromium } from '../shell/platform/chromium/findChromium.ts'
import { hasVirtualDisplay } from '../shell/testGround/display.ts'

const playwright = join(import.meta.dirname, '../node_modules/.bin/playwright')
const run = (command: string, args: string[], env = {}) =>
  spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } }).status ?? 1

/**
 * The journeys need a browser, and the desktop window a display: the system's own packages where root
 * can install them, else Playwright's browser.
 */
export function ensureBrowser() {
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
  if (findChromium() || run(playwright, ['install', 'chromium']) === 0) return
  console.error(
    'No browser could be installed. Install Chromium, or name one in CHROMIUM_PATH, and try again.',
  )
  process.exit(1)
}
