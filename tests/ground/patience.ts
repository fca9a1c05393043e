import { vi } from 'vitest'

/** Waiting ends as soon as what is awaited is there; on a busy machine that can take more than the usual second. */
const patience = 10_000

const { waitFor } = vi
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: patience, ...options })

if ('document' in globalThis) {
  const { configure } = await import('@testing-library/react')
  configure({ asyncUtilTimeout: patience })
}
