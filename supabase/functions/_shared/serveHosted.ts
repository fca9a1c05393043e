import type { FunctionHandler, FunctionHost } from './host.ts'
import { mailServer } from './mail/smtp.ts'
import { answer, logFailure } from './reply.ts'

declare const EdgeRuntime: { waitUntil(work: Promise<unknown>): void }
declare const Deno: {
  env: { get(name: string): string | undefined }
  serve(handler: (request: Request) => Promise<Response>): void
}

const host: FunctionHost = {
  env: (name) => Deno.env.get(name),
  fetch,
  async sendMail(mail) {
    const server = mailServer(host.env)
    await server?.send(mail)
    return server !== undefined
  },
  finishLater: (work) => EdgeRuntime.waitUntil(logFailure(work)),
}

const cors = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': '*, authorization',
  'access-control-allow-methods': '*',
  'access-control-max-age': '86400',
}

/** Fonts that documents load in pieces lie beside the page. */
globalThis.readFontFile = async (name) => {
  const response = await fetch(new URL(`/fonts/${name}`, Deno.env.get('PAGE_URL')))
  if (!response.ok) throw new Error(`The page has no font ${name}`)
  return new Uint8Array(await response.arrayBuffer())
}

/** Serves a function on the hosted edge runtime, which leaves the page's cross-origin calls to it. */
export function serveHosted(handler: FunctionHandler): void {
  Deno.serve(async (request) => {
    if (request.method === 'OPTIONS') return new Response(null, { status: 204, headers: cors })
    const response = await answer(handler, request, host)
    const headers = new Headers(response.headers)
    for (const [name, value] of Object.entries(cors)) headers.set(name, value)
    return new Response(response.body, { status: response.status, headers })
  })
}
