/** Where the product's own pages stand: at the schemes of its windows, on this machine, and at the web addresses named. */
export const desktopSchemes = ['orvane:', 'fiscora:', 'sharewick:', 'orvanehub:']
export const thisMachine = ['localhost', '127.0.0.1', '[::1]']

/** Whether a link leads whoever opens it to their own computer. */
export const isOnlyForThisMachine = (link: string): boolean =>
  thisMachine.includes(URL.parse(link)?.hostname ?? '')

/** Whether an address leads to one of them. What is handed to it reaches nobody else. */
export function isOwnPage(address: string, pages: readonly (string | undefined)[]): boolean {
  const url = URL.parse(address)
  if (!url || url.username || url.password) return false
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    return desktopSchemes.includes(url.protocol) && url.hostname === 'desktop'
  }
  return (
    thisMachine.includes(url.hostname) ||
    pages.some((page) => page && URL.parse(page)?.origin === url.origin)
  )
}
