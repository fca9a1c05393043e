import { pageSettings } from '#core/data/pageSettings.ts'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'

/**
 * An address that others have entered, if it may be loaded as a picture: https, a picture inside
 * the address itself, or a file of our own backend. Everything else is nothing.
 */
export function imageAddress(text: string | null | undefined): string | undefined {
  if (!text) return undefined
  const own = pageSettings().url || undefined
  // The parser also puts a scheme together again that tabs or line breaks had split.
  const url = URL.parse(publicFileAddress(text), own)
  if (!url) return undefined
  const allowed =
    url.protocol === 'https:' ||
    (url.protocol === 'data:' && /^image\//i.test(url.pathname)) ||
    (own && url.origin === new URL(own).origin && url.protocol.startsWith('http'))
  return allowed ? url.href : undefined
}
