/** The domain in what somebody typed or pasted: "https://www.acme.com/about" is acme.com. */
export function readDomain(text: string): string | undefined {
  const trimmed = text.trim().toLowerCase()
  const host = URL.parse(/^\w+:\/\//.test(trimmed) ? trimmed : `https://${trimmed}`)?.hostname ?? ''
  const domain = host.replace(/^www\./, '')
  return /^([a-z\d-]+\.)+[a-z][a-z\d-]+$/.test(domain) ? domain : undefined
}

/** Each domain once, whatever stands between them. */
export const readDomains = (text: string): { domains: string[]; unread: string[] } => {
  const words = text.split(/[\s,;]+/).filter(Boolean)
  const domains = words.flatMap((word) => readDomain(word) ?? [])
  return { domains: [...new Set(domains)], unread: words.filter((word) => !readDomain(word)) }
}
