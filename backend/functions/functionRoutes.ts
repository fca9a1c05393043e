import { Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import type { FunctionHost } from '#functions/_shared/host.ts'
import { answer } from '#functions/_shared/reply.ts'
import { BadToken, callerOf } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import { deliverMail } from '../mail/deliverMail.ts'
import { functionEnv } from './functionEnv.ts'
import { findFunction, functionsFolder, loadFunction } from './loadFunction.ts'

type Fetch = (request: Request) => Response | Promise<Response>

/** Serves `supabase/functions/`. The backend itself is reached through `backend`, without a port. */
export function functionRoutes(context: BackendContext, backend: Fetch): Hono {
  const run = context.runFunction ?? runHere(context, backend)
  const app = new Hono()
  app.use(
    bodyLimit({
      maxSize: 50_000_000,
      onError: (c) =>
        c.json({ error: 'too_large', detail: 'This is too much to send at once.' }, 413),
    }),
  )
  app.all('/:name/*', async (c) => {
    const refuse = (status: 401 | 404, error: string, detail: string) =>
      c.json({ error, detail }, status)
    // As on a hosted project, every call carries a key or a person's token.
    if (!c.req.header('authorization') && !c.req.header('apikey')) {
      return refuse(401, 'unauthorized', 'The request carries no key.')
    }
    try {
      await callerOf(c.req.raw, context)
    } catch (error) {
      if (error instanceof BadToken) return refuse(401, 'unauthorized', 'Please sign in again.')
      throw error
    }
    const response = await run(c.req.param('name'), c.req.raw)
    return response ?? refuse(404, 'not_found', `There is no function "${c.req.param('name')}".`)
  })
  return app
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
  }
  return async (name, request) => {
    const file = findFunction(functionsFolder, name)
    return file ? answer(await loadFunction(file), request, host) : undefined
  }
}
