import { Hono } from 'hono'
import { BadToken, callerOf } from './callers.ts'
import type { BackendContext } from './context.ts'
import { makeWholeCopy } from './wholeCopy.ts'

/** Has the system lay a whole copy of its data beside them, for whoever holds its secret key. */
export function copyRoutes(context: BackendContext): Hono {
  const app = new Hono()
  app.post('/', async (c) => {
    const caller = await callerOf(c.req.raw, context, { whileClosed: true }).catch((error) => {
      if (error instanceof BadToken) return undefined
      throw error
    })
    if (caller?.role !== 'service_role' || !context.folder) {
      return c.json({ error: 'forbidden', message: 'Only whoever runs this may copy it.' }, 403)
    }
    await makeWholeCopy(context.engine, context.folder)
    return c.body(null, 204)
  })
  return app
}
