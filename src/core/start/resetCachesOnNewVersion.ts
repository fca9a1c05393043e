export const BUILD_VERSION = __BUILD_VERSION__

const key = 'app_version'

/**
 * A new build must not meet the old one's caches. The version is stored before the reload, so a
 * new build causes exactly one; the very first run of a profile causes none.
 */
export async function resetCachesOnNewVersion(): Promise<void> {
  const before = localStorage.getItem(key)
  if (before === BUILD_VERSION) return
  try {
    if ('serviceWorker' in navigator) {
      const workers = await navigator.serviceWorker.getRegistrations()
      await Promise.all(workers.map((worker) => worker.unregister()))
    }
    if ('caches' in globalThis) {
      const names = await caches.keys()
      await Promise.all(names.map((name) => caches.delete(name)))
    }
    localStorage.setItem(key, BUILD_VERSION)
    if (before) location.reload()
  } catch {
    try {
      localStorage.setItem(key, BUILD_VERSION)
    } catch {
      // A profile without storage simply checks again next time.
    }
  }
}
