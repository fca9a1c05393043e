import { EventEmitter, on } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

/**
 * A page that does what the test tells it, in whichever window it is shown. The test speaks to it over
 * http, so that nothing but the shell itself stands between the page and the desktop.
 */
export async function serveTestPage() {
  const events = new EventEmitter()
  const loads = on(events, 'load')
  let page: ServerResponse | undefined
  let lastId = 0

  const server = createServer(async (request, response) => {
    response.setHeader('access-control-allow-origin', '*')
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://test')
    if (pathname === '/commands') {
      response.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders()
      page = response
      events.emit('load', searchParams.get('route'))
      return
    }
    const body = (await request.toArray()).join('')
    response.end()
    const { id, value, error } = JSON.parse(body)
    events.emit(`answer ${id}`, value, error)
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  /** Runs a function inside the page; it sees nothing of the test but its argument. */
  function run<Result, Argument = undefined>(
    action: (argument: Argument) => Result,
    argument?: Argument,
  ): Promise<Awaited<Result>> {
    lastId += 1
    const id = lastId
    const code = `(${action})(${JSON.stringify(argument)})`
    page?.write(`data: ${JSON.stringify({ id, code })}\n\n`)
    return new Promise((done, fail) =>
      events.once(`answer ${id}`, (value, error) =>
        error === undefined ? done(value) : fail(new Error(error)),
      ),
    )
  }

  return {
    document: pageDocument(url),
    run,
    /** The route of the next page that is loaded. */
    async nextLoad(): Promise<string> {
      const { value } = await loads.next()
      return value?.[0]
    },
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

const pageDocument = (server: string) => `<!doctype html>
<html><head><title>Test page</title></head><body><script>
const route = location.pathname + location.search + location.hash
const commands = new EventSource('${server}/commands?route=' + encodeURIComponent(route))
commands.onmessage = async ({ data }) => {
  const { id, code } = JSON.parse(data)
  const answer = { id }
  try { answer.value = await (0, eval)(code) } catch (error) { answer.error = error.message }
  fetch('${server}/answers', { method: 'POST', body: JSON.stringify(answer) })
}
</script></body></html>`
