import { readObject } from '#lib/read.ts'
import { asService } from './clients.ts'
import { dataOf } from './dataOf.ts'
import type { FunctionHandler, FunctionHost } from './host.ts'
import { sendAsSet } from './mail/sendAsSet.ts'
import { mailServer } from './mail/smtp.ts'
import { answer, logFailure, refuseOutsider } from './reply.ts'
import { bearer } from './rights/caller.ts'
import { sameSecret } from './rights/sameSecret.ts'

declare const EdgeRuntime: { waitUntil(work: Promise<unknown>): void }
declare const Deno: {
  env: { get(name: string): string | undefined }
  serve(handler: (request: Request) => Promise<Response>): void
}

/** Where a project keeps its keys by their newer kind, each with a name of its own. */
const newerKeys = new Map([
  ['SUPABASE_ANON_KEY', 'SUPABASE_PUBLISHABLE_KEYS'],
  ['SUPABASE_SERVICE_ROLE_KEY', 'SUPABASE_SECRET_KEYS'],
])

const keysOf = (name: string): string[] => [
  ...Object.values(readObject(JSON.parse(Deno.env.get(newerKeys.get(name) ?? '') || '{}'))).map(
    String,
  ),
  Deno.env.get(name) ?? '',
]

const host: FunctionHost = {
  env: (name) => (newerKeys.has(name) ? keysOf(name).find(Boolean) : Deno.env.get(name)),
  fetch,
  async sendMail(mail) {
    const server = mailServer(host.env)
    const db = asService(host)
    return sendAsSet(
      mail,
      async (name, args) => dataOf(await db.rpc(name, args as never)),
      async (letter) => {
        await server?.send(letter)
        return server !== undefined
      },
    )
  },
  finishLater: (work) => EdgeRuntime.waitUntil(logFailure(work)),
  isBrief: true,
}

const cors = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': '*, authorization',
  'access-control-allow-methods': '*',
  'access-control-max-age': '86400',
}

/** Fonts that documents load in pieces, and the table of countries, lie beside the page. */
async function readPageFile(name: string): Promise<Uint8Array> {
  const response = await fetch(new URL(name, Deno.env.get('PAGE_URL')))
  if (!response.ok) throw new Error(`The page has no file ${name}`)
  return new Uint8Array(await response.arrayBuffer())
}
globalThis.readFontFile = (name) => readPageFile(`/fonts/${name}`)
globalThis.readCountryTable = () => readPageFile('/countries.mmdb')

/** The project's gateway can't tell its newer keys from any text, so who has none is turned away here. */
function isOutsider({ headers }: Request): boolean {
  const sent = headers.get('apikey') ?? headers.get('authorization')?.replace(/^Bearer /i, '') ?? ''
  const own = [...newerKeys.keys()].flatMap(keysOf)
  return !own.some((key) => key && sameSecret(sent, key))
}

/** A project can have several secret keys, and its timer may hold another one than functions are given. */
function withFirstKey(request: Request): Request {
  const name = 'SUPABASE_SERVICE_ROLE_KEY'
  const sent = bearer(request) ?? ''
  if (!keysOf(name).some((key) => key && sameSecret(sent, key))) return request
  const headers = new Headers(request.headers)
  headers.set('authorization', `Bearer ${host.env(name)}`)
  return new Request(request, { headers })
}

/** The refusal that the gate of the database has for this caller, if any: a function alone would not meet it. */
async function refusedAtGate({ headers }: Request): Promise<Response | undefined> {
  const key = host.env('SUPABASE_ANON_KEY') ?? ''
  const authorization = headers.get('authorization') ?? `Bearer ${key}`
  if (keysOf('SUPABASE_SERVICE_ROLE_KEY').some((own) => own && authorization.endsWith(own))) return
  const address = `${host.env('SUPABASE_URL')}/rest/v1/rpc/read_workspace_invitation?p_token=`
  const response = await fetch(address, { headers: { apikey: key, authorization } })
  return response.status === 503 ? response : undefined
}

/** Serves a function on the hosted edge runtime, which leaves the page's cross-origin calls to it. */
export function serveHosted(handler: FunctionHandler): void {
  Deno.serve(async (request) => {
    if (request.method === 'OPTIONS') return new Response(null, { status: 204, headers: cors })
    const response =
      isOutsider(request) && !handler.forOutsiders
        ? refuseOutsider()
        : ((await refusedAtGate(request)) ?? (await answer(handler, withFirstKey(request), host)))
    const headers = new Headers(response.headers)
    for (const [name, value] of Object.entries(cors)) headers.set(name, value)
    return new Response(response.body, { status: response.status, headers })
  })
}
