import type { WindowEvents } from '../platform.ts'
import type { Browser } from './browser.ts'

type LinkRules = Pick<WindowEvents, 'allowWindow' | 'allowNavigation'>

/** Asks the shell before the page, or a window that it wrote, opens another window or leaves. */
export async function guardLinks(browser: Browser, rules: LinkRules): Promise<GuardPage> {
  /** The page's top frame, by session. */
  const topFrames = new Map<string, string>()
  /** Addresses of windows that were asked for and are about to appear, in that order. */
  const wanted: string[] = []

  const guardPage: GuardPage = async (sessionId, targetId) => {
    topFrames.set(sessionId, targetId)
    await Promise.all([
      browser.send('Page.enable', {}, sessionId),
      browser.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }, sessionId),
    ])
  }

  browser.on('Page.windowOpen', ({ url }) => wanted.push(String(url)))

  browser.on('Target.attachedToTarget', async (params) => {
    const { sessionId, targetInfo, waitingForDebugger } = params as unknown as AttachedTarget
    if (!waitingForDebugger) return
    const { targetId } = targetInfo
    const url = wanted.shift()
    // A window that no page asked for is Chromium's own, such as the developer tools.
    if (url !== undefined && !rules.allowWindow(url)) {
      browser.send('Target.closeTarget', { targetId }).catch(ignore)
      return
    }
    await guardPage(sessionId, targetId).catch(ignore)
    browser.send('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(ignore)
  })

  browser.on('Fetch.requestPaused', (params, sessionId = '') => {
    const { requestId, request, frameId } = params as unknown as PausedRequest
    const isAllowed = frameId !== topFrames.get(sessionId) || rules.allowNavigation(request.url)
    const answer = isAllowed
      ? browser.send('Fetch.continueRequest', { requestId }, sessionId)
      : browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }, sessionId)
    answer.catch(ignore)
  })

  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  })
  return guardPage
}

export type GuardPage = (sessionId: string, targetId: string) => Promise<void>

interface AttachedTarget {
  sessionId: string
  targetInfo: { targetId: string }
  waitingForDebugger: boolean
}

interface PausedRequest {
  requestId: string
  request: { url: string }
  frameId: string
}

/** The page or window may be gone before the answer arrives. */
const ignore = () => {}
