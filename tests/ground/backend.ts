import { join } from 'node:path'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { createBackend } from '../../backend/backend.ts'
import { projectKey } from '../../backend/callers.ts'
import type { BackendContext } from '../../backend/context.ts'
import { migrate } from '../../backend/engine/migrate.ts'
import { openEngine } from '../../backend/engine/openEngine.ts'
import type { Database } from '../../src/core/data/database.generated.ts'
import { socketTo } from './socket.ts'

export type TestClient = SupabaseClient<Database>

/** A migrated backend in this process, without a port, reached by the real client library. */
export async function openTestBackend(env: Record<string, string> = {}) {
  const engine = await openEngine()
  await migrate(engine, join(import.meta.dirname, '../../supabase/migrations'))
  const secret = 'a secret for tests, long enough to sign with'
  const context: BackendContext = {
    engine,
    url: 'http://backend.test',
    secret,
    anonKey: await projectKey('anon', secret),
    serviceKey: await projectKey('service_role', secret),
    env: (name) => env[name],
    log: () => {},
  }
  const app = createBackend(context)
  const client = (key = context.anonKey): TestClient =>
    createClient<Database>(context.url, key, {
      auth: { persistSession: false, autoRefreshToken: false },
      global: { fetch: async (input, init) => app.fetch(new Request(input, init)) },
      realtime: { transport: socketTo(context) },
    })
  return { app, context, client, service: client(context.serviceKey), close: () => engine.close() }
}
