/**
 * Puts each product together as customers install it, starts it on a stand-in for Electron, and looks at its
 * first page.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { getDesktopTargetIds, type ResolvedTarget, resolveDesktopTarget } from '../shell/target.ts'
import type { ShownPage } from '../shell/testGround/electron.ts'
import { buildPage } from './buildPage.ts'
import { ensureBrowser } from './ensureBrowser.ts'
import { nameProduct, stageSystem } from './stageApp.ts'

const program = join(import.meta.dirname, '../shell/testGround/runStaged.ts')
const home = await mkdtemp(join(tmpdir(), 'installed-'))
const folder = join(home, 'app')
const env = {
  ...process.env,
  HOME: home,
  XDG_CONFIG_HOME: join(home, 'config'),
  XDG_DATA_HOME: join(home, 'data'),
  ORVANE_DESKTOP_PREVIEW: 'true',
}

async function openFirstPage({ id, productName }: ResolvedTarget): Promise<void> {
  const product = fork(program, [folder, `--target=${id}`], { env })
  const ended = once(product, 'exit')
  try {
    const shown = await Promise.race([
      once(product, 'message').then(([page]): ShownPage => page),
      ended.then(() => undefined),
      pause(60_000, undefined, { ref: false }),
    ])
    if (shown?.product !== productName || !shown.text.includes(productName)) {
      throw new Error(`${productName} doesn't open its first page: ${shown?.text ?? 'none came'}`)
    }
  } finally {
    product.kill()
    await ended
  }
}

ensureBrowser()
await buildPage()
try {
  await stageSystem(folder)
  for (const target of getDesktopTargetIds().map((id) => resolveDesktopTarget(id))) {
    await nameProduct(target, folder)
    await openFirstPage(target)
    console.log(`${target.productName} opens its first page`)
  }
} finally {
  // A backend stores what is open before it ends.
  await rm(home, { recursive: true, force: true, maxRetries: 10 })
}
