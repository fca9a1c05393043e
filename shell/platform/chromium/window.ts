import { setTimeout as pause } from 'node:timers/promises'
import { isPositionVisible } from '../../windowState.ts'
import type {
  DesktopWindow,
  MessageHandler,
  Rectangle,
  WindowEvents,
  WindowOptions,
} from '../platform.ts'
import { hostBridge } from './bridgeHost.ts'
import type { Browser } from './browser.ts'
import { watchForHangs } from './hangWatch.ts'
import { guardLinks } from './linkGuard.ts'

const LOOK_INTERVAL_MS = 250

/** The window that a Chromium started with, and the screens around it. */
export interface FirstWindow {
  browser: Browser
  targetId: string
  sessionId: string
  windowId: number
  displays: readonly Rectangle[]
}

interface Page {
  script: Promise<string>
  handlers: ReadonlyMap<string, MessageHandler>
}

interface ChromiumBounds {
  left: number
  top: number
  width: number
  height: number
  windowState: 'normal' | 'maximized' | 'minimized' | 'fullscreen'
}

/**
 * Steers a Chromium's window. What commands and the user did to it is seen by looking every moment,
 * since Chromium doesn't tell.
 */
export function steerWindow(
  opening: Promise<FirstWindow>,
  page: Page,
  options: WindowOptions,
  events: WindowEvents,
): DesktopWindow {
  const { x = 0, y = 0, width, height } = options
  let bounds: Rectangle = { x, y, width, height }
  let mode: ChromiumBounds['windowState'] = 'normal'
  /** Without a window manager nothing maximizes; the window is then made as large as its screen. */
  let filledScreen: Rectangle | undefined
  let isDestroyed = false
  let isLoading = false
  let lastSeen = { text: '', isMaximized: false }
  let deliver: Awaited<ReturnType<typeof hostBridge>> = () => {}
  const isMaximized = () => mode === 'maximized' || filledScreen !== undefined

  const ready = opening.then(async (first) => {
    const { browser, sessionId, targetId } = first
    browser.exited.then(end)
    browser.on('Target.detachedFromTarget', (target) => {
      if (target.sessionId === sessionId) end()
    })
    browser.on('Inspector.targetCrashed', (_, session) => {
      if (session === sessionId) events.pageGone('crashed')
    })
    browser.on('Page.domContentEventFired', (_, session) => {
      if (session !== sessionId || !isLoading) return
      isLoading = false
      events.ready()
    })
    const guardPage = await guardLinks(browser, events)
    await guardPage(sessionId, targetId)
    deliver = await hostBridge(browser, first, await page.script, page.handlers)
    watchForHangs(browser, sessionId, events)
    const position = options.x === undefined ? {} : { left: x, top: y }
    await arrange(first, { ...position, width, height })
    return first
  })
  ready.catch(end)
  const looking = setInterval(() => ready.then(look).catch(ignore), LOOK_INTERVAL_MS)
  looking.unref()

  function end(): void {
    if (isDestroyed) return
    events.closing()
    isDestroyed = true
    clearInterval(looking)
    events.closed()
  }

  async function look({ browser, windowId }: FirstWindow): Promise<void> {
    const { bounds: seen } = await browser.send<{ bounds: ChromiumBounds }>(
      'Browser.getWindowBounds',
      { windowId },
    )
    mode = seen.windowState
    const place = { x: seen.left, y: seen.top, width: seen.width, height: seen.height }
    if (filledScreen && !isAlike(place, filledScreen)) filledScreen = undefined
    if (mode === 'normal' && !filledScreen) bounds = place
    const before = lastSeen
    lastSeen = { text: JSON.stringify([seen, isMaximized()]), isMaximized: isMaximized() }
    if (lastSeen.isMaximized !== before.isMaximized) events.maximizedChanged(isMaximized())
    if (lastSeen.text !== before.text) events.boundsChanged()
  }

  const act = (step: (first: FirstWindow) => Promise<unknown>) =>
    ready
      .then(async (first) => {
        await step(first)
        await look(first)
      })
      .catch(ignore)
  const tellPage = (method: string, params?: Record<string, unknown>): Promise<void> =>
    ready
      .then(({ browser, sessionId }) => browser.send(method, params, sessionId))
      .then(ignore, ignore)

  return {
    bounds: () => bounds,
    isMaximized,
    isMinimized: () => mode === 'minimized',
    isFullScreen: () => mode === 'fullscreen',
    isDestroyed: () => isDestroyed,
    // Chromium shows its window from the start.
    show() {},
    minimize: () => act((first) => arrange(first, { windowState: 'minimized' })),
    maximize: () =>
      act(async (first) => {
        if (mode !== 'normal') await arrange(first, { windowState: 'normal' })
        await arrange(first, { windowState: 'maximized' })
        for (let looks = 0; looks < 10 && !isMaximized(); looks += 1) {
          await pause(50)
          await look(first)
        }
        if (isMaximized()) return
        filledScreen = screenAround(bounds, first.displays)
        await arrange(first, toChromium(filledScreen))
      }),
    unmaximize: () =>
      act(async (first) => {
        await arrange(first, filledScreen ? toChromium(bounds) : { windowState: 'normal' })
        filledScreen = undefined
      }),
    bringToFront() {
      if (mode === 'minimized') act((first) => arrange(first, { windowState: 'normal' }))
      tellPage('Page.bringToFront')
    },
    close: () => tellPage('Page.close'),
    destroy() {
      ready.then(({ browser }) => browser.send('Browser.close')).catch(ignore)
      end()
    },
    load(url) {
      isLoading = true
      tellPage('Page.navigate', { url })
    },
    reload: () => tellPage('Page.reload'),
    crashPage: () => tellPage('Page.crash'),
    send: (event, payload) => deliver({ event, payload }),
  }
}

const toChromium = ({ x: left, y: top, width, height }: Rectangle) => ({ left, top, width, height })

/** The system may give a window a few pixels more or less than it was asked for. */
const isAlike = (a: Rectangle, b: Rectangle): boolean =>
  (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(a[side] - b[side]) < 8)

/** Moves, resizes, maximizes, minimizes or restores. */
const arrange = ({ browser, windowId }: FirstWindow, bounds: Partial<ChromiumBounds>) =>
  browser.send('Browser.setWindowBounds', { windowId, bounds })

const screenAround = ({ x, y }: Rectangle, displays: readonly Rectangle[]): Rectangle =>
  displays.find((one) => isPositionVisible(x, y, [one])) ?? displays[0] ?? fallbackScreen

const fallbackScreen: Rectangle = { x: 0, y: 0, width: 1280, height: 800 }

/** The window may be gone before an answer arrives. */
const ignore = () => {}
