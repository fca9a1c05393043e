import { type Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import type { FunctionHost } from '#functions/_shared/host.ts'
import { answer, logFailure, refuseOutsider } from '#functions/_shared/reply.ts'
import { senderOf } from '../auth/requests.ts'
import { BadToken, callerOf } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import type { Caller } from '../engine/engine.ts'
import { passGate } from '../gate.ts'
import { limitsOf } from '../limits.ts'
import { deliverMail } from '../mail/deliverMail.ts'
import { functionEnv } from './functionEnv.ts'
import { findFunction, functionsFolder, loadFunction } from './loadFunction.ts'

type Fetch = (request: Request) => Response | Promise<Response>

/** Serves `supabase/functions/`. The backend itself is reached through `backend`, without a port. */
export function functionRoutes(context: BackendContext, backend: Fetch) {
  const run = context.runFunction ?? runHere(context, backend)
  const app = new Hono<{ Variables: { isOutsider: boolean } }>()
  app.use(async (c, next) => {
    const role = await roleOf(c.req.raw, context)
    c.set('isOutsider', role === undefined)
    const limit = bodyLimit({
      maxSize: limitsOf[role ?? 'anon'].functionBody,
      onError: () =>
        c.json({ error: 'too_large', detail: 'This is too much to send at once.' }, 413),
    })
    return limit(c, next)
  })
  app.all('/:name/*', async (c) => {
    const name = c.req.param('name')
    tellSender(c, context)
    const response = await run(name, c.req.raw, c.get('isOutsider'))
    return (
      response ?? c.json({ error: 'not_found', detail: `There is no function "${name}".` }, 404)
    )
  })
  return app
}

/**
 * Tells the function where the call came from, for histories that people rely on. What the caller says of
 * that counts for nothing.
 */
function tellSender(c: Context, context: BackendContext): void {
  c.req.raw.headers.delete('cf-connecting-ip')
  c.req.raw.headers.set('x-forwarded-for', senderOf(c, context))
}

/** As on a hosted project, every call but an outsider's carries a key or a person's token. */
async function roleOf(
  request: Request,
  context: BackendContext,
): Promise<Caller['role'] | undefined> {
  if (request.headers.has('authorization') || request.headers.has('apikey')) {
    try {
      return (await callerOf(request, context)).role
    } catch (error) {
      if (!(error instanceof BadToken)) throw error
    }
  }
  // Programs with keys of their own wait, too, while the system is closed.
  await passGate({ role: 'anon' }, context, false)
  return undefined
}

/** Runs functions in this thread, which suits tests: one that never ends would hold everything up. */
function runHere(
  context: BackendContext,
  backend: Fetch,
): NonNullable<BackendContext['runFunction']> {
  const own = functionEnv(context)
  const host: FunctionHost = {
    env: (name) => own[name] ?? context.env(name),
    fetch: async (input, init) => {
      const request = new Request(input, init)
      return request.url.startsWith(`${context.url}/`) ? backend(request) : fetch(request)
    },
    sendMail: (mail) => deliverMail(mail, context),
    finishLater: (work) => void logFailure(work),
  }
  return async (name, request, outsider) => {
    const file = findFunction(functionsFolder, name)
    if (!file) return undefined
    const handler = await loadFunction(file)
    return outsider && !handler.forOutsiders ? refuseOutsider() : answer(handler, request, host)
  }
}
