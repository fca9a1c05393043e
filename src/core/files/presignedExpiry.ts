/** When a signed address ends, in milliseconds since 1970, as it says itself. */
export function parsePresignedExpiry(address: unknown): number | undefined {
  if (typeof address !== 'string' || !address) return undefined
  const query =
    URL.parse(address, 'https://placeholder.invalid')?.searchParams ??
    new URLSearchParams(address.split('?')[1] ?? '')
  const date = /^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/.exec(query.get('X-Amz-Date') ?? '')
  const life = Number(query.get('X-Amz-Expires'))
  if (date && Number.isFinite(life) && life > 0) {
    const [year, month, day, hour, minute, second] = date.slice(1).map(Number)
    return Date.UTC(year!, month! - 1, day, hour, minute, second) + life * 1000
  }
  const end = Number(query.get('Expires'))
  return Number.isFinite(end) && end > 1_000_000_000 ? end * 1000 : undefined
}
