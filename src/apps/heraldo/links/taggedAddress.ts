export interface TagValues {
  utm_source: string
  utm_medium: string
  utm_campaign: string
  utm_term?: string | null
  utm_content?: string | null
}

const order = ['utm_source', 'utm_medium', 'utm_campaign', 'utm_term', 'utm_content'] as const

/** An address with its tags, behind what it asks for already and before the place on the page. */
export function taggedAddress(base: string, tags: TagValues): string {
  const [, address = '', place = ''] = /^([^#]*)(#.*)?$/s.exec(base.trim()) ?? []
  const query = order.flatMap((key) => {
    const value = tags[key]?.trim()
    return value ? `${key}=${encodeURIComponent(value)}` : []
  })
  const joint = !address.includes('?') ? '?' : /[?&]$/.test(address) ? '' : '&'
  return `${address}${joint}${query.join('&')}${place}`
}
