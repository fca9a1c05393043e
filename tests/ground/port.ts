import type { AddressInfo } from 'node:net'
import { serve } from '@hono/node-server'
import { createClient } from '@supabase/supabase-js'
import { WebSocketServer } from 'ws'
import { createBackend } from '../../backend/backend.ts'
import type { Database } from '../../src/lib/database.generated.ts'
import type { TestBackend, TestClient } from './backend.ts'

/**
 * The same backend on a real port, for what can't do without one. `answer` may reply in its place,
 * or see what is asked.
 */
export async function openPort(
  backend: TestBackend,
  answer: (request: Request) => Response | undefined = () => undefined,
) {
  const sockets = new WebSocketServer({ noServer: true })
  const listening = Promise.withResolvers<AddressInfo>()
  const server = serve(
    {
      fetch: (request, bindings) => answer(request) ?? app.fetch(request, bindings),
      port: 0,
      hostname: '127.0.0.1',
      websocket: { server: sockets },
    },
    listening.resolve,
  )
  const url = `http://127.0.0.1:${(await listening.promise).port}`
  const context = { ...backend.context, url }
  const app = createBackend(context)
  return {
    url,
    client: (): TestClient =>
      createClient<Database>(url, context.anonKey, {
        auth: { persistSession: false, autoRefreshToken: false },
      }),
    close() {
      for (const socket of sockets.clients) socket.terminate()
      server.close()
    },
  }
}
