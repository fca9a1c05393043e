import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'

/**
 * Serves the page's scheme over http, since Chromium takes no schemes of ours. The port stays the same
 * from start to start: what the page keeps in the browser belongs to its address, port included.
 */
export async function servePageOverHttp(
  userData: string,
  schemeOrigin: string,
  answer: (url: string) => Promise<Response>,
): Promise<string> {
  const server = createServer(async (request, response) => {
    try {
      const { status, headers, body } = await answer(`${schemeOrigin}${request.url}`)
      response.writeHead(status, Object.fromEntries(headers))
      if (body) for await (const chunk of body) response.write(chunk)
      response.end()
    } catch (error) {
      response.writeHead(500).end(String(error))
    }
  }).unref()
  const listen = (port: number) =>
    new Promise<number>((done, fail) => {
      server.once('error', fail)
      server.listen(port, '127.0.0.1', () => done((server.address() as AddressInfo).port))
    })

  const file = join(userData, 'page-port')
  const known = readPort(file)
  const port = await listen(known).catch(() => listen(0))
  if (port !== known) {
    mkdirSync(userData, { recursive: true })
    writeFileSync(file, String(port))
  }
  return `http://127.0.0.1:${port}`
}

function readPort(file: string): number {
  try {
    return Number(readFileSync(file, 'utf8')) || 0
  } catch {
    return 0
  }
}
