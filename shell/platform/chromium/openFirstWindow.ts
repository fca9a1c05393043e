import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Rectangle } from '../platform.ts'
import { startBrowser } from './browser.ts'
import type { FirstWindow } from './window.ts'

/** How the program ends when there is no display that shows a window. */
export const noWindowCode = 3

/** Starts a Chromium of our own, apart from the user's, with one empty window without address bar. */
export async function openFirstWindow(
  executable: string,
  profile: string,
  productName: string,
): Promise<FirstWindow> {
  await quietBrowser(profile)
  const browser = startBrowser(executable, [
    '--app=data:text/html,',
    `--user-data-dir=${profile}`,
    // By this name the task bar tells its windows from those of other products, and of the user's Chromium.
    `--class=${productName}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-background-mode',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    // The shell itself decides about every new window.
    '--disable-popup-blocking',
    '--password-store=basic',
    // Chromium refuses to run as root with its sandbox; "test-type" hides the warning about that.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ])
  let targetId: string | undefined
  while (!targetId) {
    const { targetInfos } = await browser
      .send<{ targetInfos: TargetInfo[] }>('Target.getTargets')
      .catch(() => process.exit(noWindowCode))
    targetId = targetInfos.find((target) => target.type === 'page')?.targetId
    if (!targetId) await pause(20)
  }
  const { sessionId } = await browser.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  })
  const { windowId } = await browser.send<{ windowId: number }>('Browser.getWindowForTarget', {
    targetId,
  })
  const { screenInfos } = await browser.send<{ screenInfos: ScreenInfo[] }>(
    'Emulation.getScreenInfos',
    {},
    sessionId,
  )
  const displays = screenInfos.map(
    ({ left, top, width, height }): Rectangle => ({ x: left, y: top, width, height }),
  )
  return { browser, targetId, sessionId, windowId, displays }
}

/** A product's window doesn't ask a browser's questions: whether to save passwords, or to translate. */
async function quietBrowser(profile: string): Promise<void> {
  const settings = { credentials_enable_service: false, translate: { enabled: false } }
  await mkdir(join(profile, 'Default'), { recursive: true })
  // Chromium keeps its own settings in this file once it has run.
  await writeFile(join(profile, 'Default/Preferences'), JSON.stringify(settings), {
    flag: 'wx',
  }).catch(() => {})
}

interface TargetInfo {
  targetId: string
  type: string
}

interface ScreenInfo {
  left: number
  top: number
  width: number
  height: number
}
