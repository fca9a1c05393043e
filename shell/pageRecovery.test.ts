import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createPageRecovery } from './pageRecovery.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const fakePage = () => ({ isDestroyed: () => false, reload: vi.fn(), crashPage: vi.fn() })

test('reloads a crashed page three times a minute at most', () => {
  const page = fakePage()
  const recovery = createPageRecovery(page)
  recovery.pageGone('clean-exit')
  expect(page.reload).not.toHaveBeenCalled()
  for (let crash = 0; crash < 4; crash += 1) recovery.pageGone('crashed')
  expect(page.reload).toHaveBeenCalledTimes(3)
  vi.advanceTimersByTime(60_000)
  recovery.pageGone('crashed')
  expect(page.reload).toHaveBeenCalledTimes(4)
})

test('ends a page that hangs for ten seconds, but not one that recovers', () => {
  const page = fakePage()
  const recovery = createPageRecovery(page)
  recovery.unresponsive()
  vi.advanceTimersByTime(9000)
  recovery.responsive()
  vi.advanceTimersByTime(9000)
  expect(page.crashPage).not.toHaveBeenCalled()
  recovery.unresponsive()
  vi.advanceTimersByTime(5000)
  recovery.unresponsive()
  vi.advanceTimersByTime(5000)
  expect(page.crashPage).toHaveBeenCalledOnce()
})
