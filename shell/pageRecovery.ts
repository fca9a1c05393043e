const RELOADS_PER_MINUTE = 3
const HANG_LIMIT_MS = 10_000

interface Page {
  isDestroyed(): boolean
  reload(): void
  crashPage(): void
}

/** Brings one window's page back after a crash or a hang, but never in an endless loop. */
export function createPageRecovery(page: Page) {
  let reloads: number[] = []
  let hangTimer: NodeJS.Timeout | undefined

  const responsive = () => {
    clearTimeout(hangTimer)
    hangTimer = undefined
  }

  return {
    pageGone(reason: 'clean-exit' | 'crashed') {
      responsive()
      if (reason === 'clean-exit' || page.isDestroyed()) return
      const now = Date.now()
      reloads = reloads.filter((time) => now - time < 60_000)
      if (reloads.length >= RELOADS_PER_MINUTE) return
      reloads.push(now)
      page.reload()
    },
    unresponsive() {
      hangTimer ??= setTimeout(() => {
        hangTimer = undefined
        // The crash is noticed like any other and reloads the page.
        if (!page.isDestroyed()) page.crashPage()
      }, HANG_LIMIT_MS).unref()
    },
    responsive,
  }
}
