/**
 * The network address that a request came from, as the host saw it: the embedded backend writes the header
 * itself, and so does the gateway of a hosted project, whatever the caller had put there.
 */
export const callerAddress = ({ headers }: Request): string | undefined =>
  headers.get('cf-connecting-ip') ||
  headers.get('x-forwarded-for')?.split(',').at(-1)?.trim() ||
  undefined

/**
 * The connection that a request came from, to count its attempts. Whoever has one by the newer protocol may call from as
 * many addresses as they like; only the first half is theirs for good.
 */
export function callerNetwork(request: Request): string {
  const address = callerAddress(request) ?? ''
  if (!address.includes(':')) return address
  const [start = [], end = []] = address
    .toLowerCase()
    .split('::')
    .map((part) => part.split(':').filter(Boolean))
  const between = Array<string>(Math.max(0, 8 - start.length - end.length)).fill('0')
  return [...start, ...between, ...end].slice(0, 4).join(':')
}
