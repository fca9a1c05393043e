import { Hono } from 'hono'
import { cors } from 'hono/cors'
import { authRoutes } from './auth/authRoutes.ts'
import type { BackendContext } from './context.ts'
import { copyRoutes } from './copyRoutes.ts'
import { diskFullMessage, isBadValue, isDiskFull } from './engine/engine.ts'
import { functionRoutes } from './functions/functionRoutes.ts'
import { Closed } from './gate.ts'
import { onlyOurPages } from './onlyOurPages.ts'
import { realtimeRoutes } from './realtime/realtimeRoutes.ts'
import { restRoutes } from './rest/restRoutes.ts'
import { storageRoutes } from './storage/storageRoutes.ts'

/** All of the backend that answers requests, as one handler that needs no port. */
export function createBackend(context: BackendContext): Hono {
  const app = new Hono()
  app.use(onlyOurPages(context))
  app.use(
    cors({
      // Any other origin has been turned away already.
      origin: (origin) => origin,
      exposeHeaders: ['content-range', 'x-total-count'],
      maxAge: 86_400,
    }),
  )
  app.get('/health', (c) => c.json({ status: 'ok' }))
  app.route('/backup', copyRoutes(context))
  app.route('/rest/v1', restRoutes(context))
  app.route('/auth/v1', authRoutes(context))
  app.route(
    '/functions/v1',
    functionRoutes(context, (request) => app.fetch(request)),
  )
  app.route('/storage/v1', storageRoutes(context))
  app.route('/realtime/v1', realtimeRoutes(context))
  app.notFound((c) =>
    c.json({ error: 'not_found', message: 'There is nothing at this address.' }, 404),
  )
  app.onError((error, c) => {
    if (isBadValue(error))
      return c.json({ code: '22000', message: "The request can't be read." }, 400)
    if (error instanceof Closed) {
      const { code, message, detail } = error
      return c.json({ code, message, details: detail }, 503)
    }
    context.log('Request failed', error)
    if (isDiskFull(error)) return c.json({ code: '53100', message: diskFullMessage }, 503)
    return c.json({ code: 'XX000', message: 'The backend could not answer this request.' }, 500)
  })
  return app
}
