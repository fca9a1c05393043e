/** Where this page finds its backend: handed over by whoever serves the page, or fixed at build time. */
export interface PageSettings {
  url: string
  anonKey: string
  /** The public web address for links that leave the house; the page's own scheme means nothing outside. */
  publicUrl?: string
  /** Which product this page is: the equity workspace unless its host says otherwise. */
  target: string
  /** The page's window has a frame, with the system's own buttons. */
  hasFrame?: boolean
  /** A backend serves this page for all products of its machine, as the one that started it. */
  isShared?: boolean
}

declare global {
  var __SHAREWICK__: Partial<PageSettings> | undefined
}

export function pageSettings(): PageSettings {
  const served = globalThis.__SHAREWICK__ ?? {}
  const origin = globalThis.location?.origin ?? ''
  const hosted = import.meta.env.VITE_SUPABASE_URL
  return {
    url: served.url ?? hosted ?? origin,
    anonKey: served.anonKey ?? import.meta.env.VITE_SUPABASE_ANON_KEY ?? '',
    publicUrl: served.publicUrl ?? import.meta.env.VITE_PUBLIC_URL,
    // A hosted project serves the whole suite, unless the build says otherwise.
    target: served.target ?? import.meta.env.VITE_TARGET ?? (hosted ? 'orvane' : 'sharewick'),
    hasFrame: served.hasFrame,
  }
}

/** A link that works on anyone's machine. */
export function publicLink(path: string): string {
  const { publicUrl, url } = pageSettings()
  return new URL(path, publicUrl ?? (location.protocol.startsWith('http') ? location.origin : url))
    .href
}
