import { isIP } from 'node:net'
import { hostname } from 'node:os'
import type { MiddlewareHandler } from 'hono'
import { desktopSchemes, thisMachine } from '#lib/ownPages.ts'
import type { BackendContext } from './context.ts'

/**
 * What any page may ask. Forms on a company's own website send to the first; the key in their address can do nothing
 * else. Letters are read in webmail, and ours in a preview, where frames without an origin load their pictures.
 */
const isForAll = (path: string) =>
  ['/functions/v1/dealwright-webhook-inbound', '/functions/v1/letter'].includes(path) ||
  path.startsWith('/storage/v1/object/public/')

/**
 * Turns away what a foreign web page asks through the browser of someone on this machine or network.
 * The browser names the page in `Origin`. A page that points its own name at our address has that
 * name in `Host`, and so would pass for ours.
 */
export function onlyOurPages({ env, url }: BackendContext): MiddlewareHandler {
  const named = [url, env('PAGE_URL'), ...(env('ALLOWED_ORIGINS') ?? '').split(',')]
    .map((address) => address?.trim() ?? '')
    .filter((address) => URL.canParse(address))
    .map((address) => new URL(address))
  const isWeb = ({ protocol }: URL) => /^https?:$/.test(protocol)
  const origins = new Set(named.filter(isWeb).map(({ origin }) => origin))
  const names = new Set([...named.map((address) => address.hostname), ...namesOfMachine()])

  const isOurName = (host: string) => {
    const address = `http://${host}`
    if (!URL.canParse(address)) return false
    const name = new URL(address).hostname
    // No one outside can give out a name without a dot, and an address is no name.
    return !name.includes('.') || isIP(name) > 0 || names.has(name)
  }
  const isOurPage = (origin: string, host: string | undefined) => {
    if (origins.has(origin)) return true
    if (!URL.canParse(origin)) return false
    const page = new URL(origin)
    if (desktopSchemes.includes(page.protocol)) return page.hostname === 'desktop'
    return thisMachine.includes(page.hostname) || page.host === host
  }

  return async (c, next) => {
    const host = c.req.header('host')
    if (host && !isOurName(host)) {
      const message = `This backend does not know itself as ${host}. Name it in BACKEND_URL.`
      return c.json({ code: 'unknown_host', message }, 403)
    }
    const origin = c.req.header('origin')
    if (origin && !isForAll(c.req.path) && !isOurPage(origin, host)) {
      const message = `Pages of ${origin} may not use this backend. ALLOWED_ORIGINS can name them.`
      return c.json({ code: 'unknown_origin', message }, 403)
    }
    return next()
  }
}

const namesOfMachine = () => {
  const name = hostname().toLowerCase()
  return [name, `${name}.local`]
}
