import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface JsonRequest {
  method: string
  path: string
  query: URLSearchParams
  headers: Record<string, string | string[] | undefined>
  /** As it came: JSON, or what a form sends. */
  text: string
}

/** A service on this machine in the place of another one. What `answer` throws is a status: `throw 500`. */
export async function openJsonServer(answer: (request: JsonRequest) => unknown) {
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const url = new URL(request.url ?? '', 'http://here')
    let body: unknown
    try {
      body = await answer({
        method: request.method ?? '',
        path: url.pathname,
        query: url.searchParams,
        headers: request.headers,
        text: Buffer.concat(chunks).toString(),
      })
    } catch (status) {
      response.statusCode = typeof status === 'number' ? status : 500
      body = { error: String(status) }
    }
    response.setHeader('content-type', 'application/json')
    response.end(JSON.stringify(body ?? null))
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => new Promise((done) => server.close(done)),
  }
}
