import { type Context, Hono } from 'hono'
import { senderOf } from '../auth/requests.ts'
import { BadToken, callerOf } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import { isDiskFull } from '../engine/engine.ts'
import { type Call, readCall } from './call.ts'
import { callFunction } from './callFunction.ts'
import { changeRows, insertRows, readTable } from './callTable.ts'
import { type Catalogue, readCatalogue } from './catalogue.ts'
import { fromDatabase, RestError } from './restError.ts'

/** The tables and functions of the database, as the client library asks for them. */
export function restRoutes(context: BackendContext): Hono {
  const { engine } = context
  let catalogue: Promise<Catalogue> | undefined
  const forget = () => {
    catalogue = undefined
  }
  // Migrations tell when tables or functions changed, as on a hosted project.
  engine.listen('pgrst', forget).catch(forget)

  const answer = (work: (call: Call) => Promise<Response>) => async (c: Context) => {
    let isSignedIn = false
    try {
      const caller = { ...(await callerOf(c.req.raw, context)), address: senderOf(c, context) }
      isSignedIn = caller.role !== 'anon'
      catalogue ??= readCatalogue(engine).catch((error) => {
        // On a full disk this read can stop the database, whose next start has room for it again.
        if (isDiskFull(error)) return readCatalogue(engine)
        throw error
      })
      catalogue.catch(forget)
      return await work(readCall(c, caller, await catalogue, engine))
    } catch (error) {
      const refusal = refusalOf(error, isSignedIn)
      return Response.json(refusal, { status: refusal.status })
    }
  }

  const app = new Hono()
  app.on(['GET', 'HEAD', 'POST'], '/rpc/:name', answer(callFunction))
  app.on(['GET', 'HEAD'], '/:name', answer(readTable))
  app.post('/:name', answer(insertRows))
  app.on(['PATCH', 'DELETE'], '/:name', answer(changeRows))
  app.all('*', (c) =>
    c.json(new RestError(404, 'PGRST125', 'Invalid path specified in request URL'), 404),
  )
  return app
}

function refusalOf(error: unknown, isSignedIn: boolean): RestError {
  if (error instanceof RestError) return error
  if (error instanceof BadToken) {
    const isExpired = (error.cause as Error | undefined)?.name === 'JwtTokenExpired'
    if (isExpired) return new RestError(401, 'PGRST303', 'JWT expired')
    return new RestError(401, 'PGRST301', error.message)
  }
  const refusal = fromDatabase(error, isSignedIn)
  if (refusal) return refusal
  throw error
}
