import { setTimeout as pause } from 'node:timers/promises'
import type { WindowEvents } from '../platform.ts'
import type { Browser } from './browser.ts'

const ASK_INTERVAL_MS = 1000
const ANSWER_LIMIT_MS = 3000

/** Chromium doesn't tell when a page hangs, so the page is asked for a sign of life. */
export function watchForHangs(
  browser: Browser,
  sessionId: string,
  events: Pick<WindowEvents, 'unresponsive' | 'responsive'>,
): void {
  /** A dialog stops every page of the process until the user answers it, which is no hang. */
  let openDialogs = 0
  let isCrashed = false
  browser.on('Page.javascriptDialogOpening', () => {
    openDialogs += 1
  })
  browser.on('Page.javascriptDialogClosed', () => {
    openDialogs -= 1
  })
  browser.on('Inspector.targetCrashed', (_, session) => {
    if (session === sessionId) isCrashed = true
  })
  browser.on('Inspector.targetReloadedAfterCrash', (_, session) => {
    if (session === sessionId) isCrashed = false
  })

  const isExcused = () => openDialogs > 0 || isCrashed
  const ask = async () => {
    if (isExcused()) return
    const answer = browser.send('Runtime.evaluate', { expression: '0' }, sessionId).catch(() => {})
    const isLate = await Promise.race([
      answer.then(() => false),
      pause(ANSWER_LIMIT_MS, true, { ref: false }),
    ])
    if (!isLate || isExcused()) return
    events.unresponsive()
    await answer
    events.responsive()
  }
  const askAgain = () => setTimeout(() => ask().then(askAgain), ASK_INTERVAL_MS).unref()
  askAgain()
}
