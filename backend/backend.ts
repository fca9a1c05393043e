import { Hono } from 'hono'
import { cors } from 'hono/cors'
import type { BackendContext } from './context.ts'
import { restRoutes } from './rest/restRoutes.ts'

/** All of the backend that answers requests, as one handler that needs no port. */
export function createBackend(context: BackendContext): Hono {
  const app = new Hono()
  app.use(cors({ origin: '*', exposeHeaders: ['content-range', 'x-total-count'], maxAge: 86_400 }))
  app.get('/health', (c) => c.json({ status: 'ok' }))
  app.route('/rest/v1', restRoutes(context))
  app.onError((error, c) => {
    context.log('Request failed', error)
    return c.json({ code: 'XX000', message: 'The backend could not answer this request.' }, 500)
  })
  return app
}
