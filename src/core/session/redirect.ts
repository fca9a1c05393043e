/** Where to go after signing in: a path of this page, never another site's address. */
export function safeRedirect(target: string | null, fallback: string): string {
  if (!target?.startsWith('/')) return fallback
  try {
    const { origin, pathname, search, hash } = new URL(target, location.origin)
    const path = pathname + search + hash
    // "//host" and "/\host" name another machine; what is left of them must not do so either.
    return origin === location.origin && !path.startsWith('//') ? path : fallback
  } catch {
    return fallback
  }
}
