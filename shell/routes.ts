import { normalizeRoute, type ResolvedTarget } from './target.ts'

/** The host name under which the page scheme serves the page. */
export const rendererHost = 'desktop'

/** Which addresses belong to the running product, and which route of its page each stands for. */
export function createRoutes(
  target: Pick<ResolvedTarget, 'protocol' | 'initialRoute'>,
  /** Where a development server serves the page instead of the scheme. */
  devServerUrl?: string,
) {
  const internalOrigin = `${target.protocol}://${rendererHost}`

  /** Only path, query and fragment count: a route can't lead to another host. */
  function splitRoute(route = target.initialRoute) {
    const { pathname, search, hash } = new URL(normalizeRoute(route), `${internalOrigin}/`)
    return { path: normalizeRoute(pathname), search, hash }
  }

  function getInternalRouteUrl(route = target.initialRoute): string {
    const { path, search, hash } = splitRoute(route)
    if (!devServerUrl) return `${internalOrigin}${path}${search}${hash}`
    return Object.assign(new URL(devServerUrl), { pathname: path, search, hash }).href
  }

  function isInternalUrl(address: string): boolean {
    const url = URL.parse(address)
    if (!url) return false
    if (devServerUrl) return url.origin === new URL(devServerUrl).origin
    return url.protocol === `${target.protocol}:` && url.host === rendererHost
  }

  /** The route that a link of the product's scheme leads to. */
  function getRouteFromProtocolUrl(link: string): string | undefined {
    const url = URL.parse(link)
    if (url?.protocol !== `${target.protocol}:`) return undefined
    const host = url.host && url.host !== rendererHost ? `/${url.host}` : ''
    const path = `${host}${url.pathname}` || target.initialRoute
    return `${normalizeRoute(path)}${url.search}${url.hash}`
  }

  /** The route of the first link among the arguments that the program was started with. */
  function getRouteFromCommandLine(commandLine: readonly string[]): string | undefined {
    const link = commandLine.find((arg) => arg.startsWith(`${target.protocol}://`))
    return link && getRouteFromProtocolUrl(link)
  }

  return { getInternalRouteUrl, isInternalUrl, getRouteFromProtocolUrl, getRouteFromCommandLine }
}

export type Routes = ReturnType<typeof createRoutes>

/** How the program was started, but for the link that it followed then. */
export const withoutLinks = (commandLine: readonly string[]): string[] =>
  commandLine.filter((argument) => !/^[a-z]+:\/\//.test(argument))

/** Addresses that may be handed to the system: others can start programs or open local files. */
export function isOutsideAddress(address: string): boolean {
  return ['http:', 'https:', 'mailto:'].includes(URL.parse(address)?.protocol ?? '')
}
