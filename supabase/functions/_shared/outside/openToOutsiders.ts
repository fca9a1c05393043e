import type { FunctionHandler } from '../host.ts'
import { Refusal, refusalOf } from '../reply.ts'

/** A refusal whose answer carries more than its reason. */
export class OutsideRefusal extends Refusal {
  readonly more: object

  constructor(status: number, code: string, detail: string, more: object) {
    super(status, code, detail)
    this.more = more
  }
}

/**
 * For functions behind pages by link: `export default openToOutsiders(async (request, host) => …)`.
 * They answer without a key, so each must check what it is given (`openLink`, `visitor`). A refusal's
 * `error` is a sentence for the reader, since such a page shows it as it stands.
 */
export function openToOutsiders<Handler extends FunctionHandler>(handler: Handler): Handler {
  const open: FunctionHandler = async (request, host) => {
    try {
      const response = await handler(request, host)
      // The device may be borrowed.
      response.headers.set('cache-control', 'no-store')
      return response
    } catch (error) {
      const known = refusalOf(error)
      const refusal =
        known ??
        new Refusal(500, 'server_error', 'Something went wrong on our side. Please try again.')
      if (!known) console.error('A function for outsiders failed:', error)
      const more = refusal instanceof OutsideRefusal ? refusal.more : {}
      const { status, code, message } = refusal
      // Programs wait so many seconds by themselves.
      const headers =
        status === 429 ? { 'retry-after': code === 'locked' ? '900' : '60' } : undefined
      // A link to a file opens in a tab of its own, where people would read the braces, too.
      if (request.method === 'GET' && request.headers.get('accept')?.includes('text/html')) {
        const type = { 'content-type': 'text/plain; charset=utf-8' }
        return new Response(message, { status, headers: { ...type, ...headers } })
      }
      return Response.json({ error: message, code, ...more }, { status, headers })
    }
  }
  open.forOutsiders = true
  return open as Handler
}
