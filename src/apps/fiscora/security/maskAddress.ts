/** Enough of an address to know it again, and not enough to use it. */
export function maskAddress(address: string): string {
  if (!address) return ''
  const host = /^https?:\/\/[^/]+/i.exec(address)?.[0] ?? ''
  return `${host}/…${address.slice(-4)}`
}
