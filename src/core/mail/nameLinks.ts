/** The place that a link's words name, such as "www.bank.example/login". Most say something else. */
const placeNamed = /^(?:https?:\/\/)?((?:[\p{L}\p{N}-]+\.)+\p{L}{2,})(?=[/?#:]|$)/iu

const hostOf = (address: string): string =>
  URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : ''

/**
 * Says where links lead: to whoever points at one, as no window shows it otherwise, and beside those whose words name
 * another place than they lead to.
 */
export function nameLinks(body: HTMLElement): void {
  for (const link of body.querySelectorAll('a')) {
    const href = link.getAttribute('href') ?? ''
    const host = hostOf(href)
    if (!host) continue
    link.title = href
    const said = hostOf(`https://${placeNamed.exec(link.textContent.trim().slice(0, 300))?.[1]}`)
    if (!said.includes('.') || said === host || host.endsWith(`.${said}`)) continue
    const place = body.ownerDocument.createElement('bdi')
    place.textContent = ` (${host})`
    link.after(place)
  }
}
