/** The address that a link in a text may lead to: the web or mail, nothing that could run. */
export function safeLink(typed: unknown): string | undefined {
  if (typeof typed !== 'string') return undefined
  const text = typed.trim()
  // What follows the @ is looked at once, however many dots it has.
  if (/^[^\s@/:]+@(?=[^\s@/:]+$).+\..+$/.test(text)) return `mailto:${text}`
  const address = /^[a-z][a-z\d+.-]*:(?!\d)/i.test(text) ? text : `https://${text}`
  try {
    const { protocol, hostname } = new URL(address)
    if (protocol === 'mailto:') return address
    if (protocol !== 'https:' && protocol !== 'http:') return undefined
    return address === text || hostname.includes('.') ? address : undefined
  } catch {
    return undefined
  }
}
