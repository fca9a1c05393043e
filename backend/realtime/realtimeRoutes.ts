import { type Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { z } from 'zod'
import { BadToken, callerOf } from '../callers.ts'
import type { BackendContext } from '../context.ts'
import { BadFrame, type Broadcast } from './frames.ts'
import { hubOf } from './hub.ts'
import { realtimeSocket } from './realtimeSocket.ts'

const Messages = z.object({
  messages: z.array(
    z.object({
      topic: z.string(),
      event: z.string(),
      payload: z.unknown(),
      private: z.boolean().default(false),
    }),
  ),
})

/** The socket of live changes, and broadcasts by request; served under `/realtime/v1`. */
export function realtimeRoutes(context: BackendContext): Hono {
  const hub = hubOf(context)
  const send = async (request: Request, topic: string, isPrivate: boolean, message: Broadcast) =>
    hub.broadcast(await callerOf(request, context), topic, isPrivate, message)
  const refuse = (c: Context) => c.json({ error: 'You may not send to this channel.' }, 403)

  const app = new Hono()
  app.get('/websocket', realtimeSocket(context))
  app.use(async (c, next) => {
    if (c.req.header('authorization') || c.req.header('apikey')) return next()
    return c.json({ error: 'The request carries no key.' }, 401)
  })
  app.use(
    bodyLimit({
      maxSize: 3_000_000,
      onError: (c) => c.json({ error: 'This is too much to send at once.' }, 413),
    }),
  )
  app.post('/api/broadcast', async (c) => {
    const body = Messages.safeParse(await c.req.json().catch(() => undefined))
    if (!body.success) return c.json({ error: 'The messages are malformed.' }, 422)
    const sent: boolean[] = []
    for (const { topic, event, payload, private: isPrivate } of body.data.messages) {
      const content = new TextEncoder().encode(JSON.stringify(payload ?? {}))
      sent.push(await send(c.req.raw, topic, isPrivate, { event, encoding: 1, content }))
    }
    return sent.includes(false) ? refuse(c) : c.body(null, 202)
  })
  app.post('/api/broadcast/:topic/events/:event', async (c) => {
    const { topic, event } = c.req.param()
    const encoding = c.req.header('content-type')?.startsWith('application/json') ? 1 : 0
    const content = new Uint8Array(await c.req.arrayBuffer())
    const isPrivate = c.req.query('private') === 'true'
    const sent = await send(c.req.raw, topic, isPrivate, { event, encoding, content })
    return sent ? c.body(null, 202) : refuse(c)
  })
  app.onError((error, c) => {
    if (error instanceof BadToken) return c.json({ error: error.message }, 401)
    if (error instanceof BadFrame) return c.json({ error: error.message }, 422)
    throw error
  })
  return app
}
