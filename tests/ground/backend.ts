import { randomUUID } from 'node:crypto'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { sign } from 'hono/jwt'
import { createBackend } from '../../backend/backend.ts'
import { projectKey } from '../../backend/callers.ts'
import type { BackendContext } from '../../backend/context.ts'
import { migratedSnapshot } from '../../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../../backend/engine/openEngine.ts'
import type { Database } from '../../src/lib/database.generated.ts'
import { socketTo } from './socket.ts'

export type TestClient = SupabaseClient<Database>
type Role = Database['public']['Tables']['workspace_members']['Row']['role']

export interface TestUser {
  id: string
  email: string
  /** The real client library, signed in as this person. */
  client: TestClient
}

const secret = 'a secret for tests, long enough to sign with'

/** A migrated backend in this process, without a port, reached by the real client library. */
export async function openTestBackend(env: Record<string, string> = {}) {
  const engine = await openEngine({ snapshot: await migratedSnapshot() })
  // A busy machine would have people's statements end that take a moment elsewhere.
  await engine.asOwner((db) => db.exec("set app.patience = '1 min'"))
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

  /** Someone with an account, signed in, who has followed the letter that confirms the address. */
  async function user(name: string): Promise<TestUser> {
    const id = randomUUID()
    const email = `${name}@example.com`
    await engine.asOwner((db) =>
      db.query(
        `insert into auth.users (id, email, email_confirmed_at) values ($1, $2, now() + interval '1 minute')`,
        [id, email],
      ),
    )
    const claims = {
      sub: id,
      email,
      role: 'authenticated',
      aud: 'authenticated',
      // Also for tests that move the clock on by a year.
      exp: Math.floor(Date.now() / 1000) + 2 * 365 * 24 * 3600,
    }
    const own = client()
    const access_token = await sign(claims, secret, 'HS256')
    const { error } = await own.auth.setSession({ access_token, refresh_token: 'none' })
    if (error) throw error
    return { id, email, client: own }
  }

  const service = client(context.serviceKey)

  /** A workspace of its owner, with the others in the roles given. */
  async function workspace(
    owner: TestUser,
    members: readonly (readonly [TestUser, Role])[] = [],
  ): Promise<string> {
    const { data, error } = await owner.client
      .from('workspaces')
      .insert({ name: 'Test', created_by: owner.id })
      .select()
      .single()
    if (error) throw error
    const rows = members.map(([{ id }, role]) => ({ workspace_id: data.id, user_id: id, role }))
    const added = await service.from('workspace_members').insert(rows)
    if (added.error) throw added.error
    return data.id
  }

  /** Those with whom rights are tried: an owner, a viewer of their workspace, and a stranger with another. */
  async function people() {
    const [owner, viewer, stranger] = await Promise.all([user('ann'), user('ben'), user('cat')])
    const workspaceId = await workspace(owner, [[viewer, 'viewer']])
    await workspace(stranger)
    return { people: { owner, viewer, stranger }, workspaceId }
  }

  /** An equity company in a workspace. */
  async function company(
    owner: TestUser,
    workspaceId: string,
    name = 'Northwind',
  ): Promise<string> {
    const { data, error } = await owner.client
      .from('sharewick_companies')
      .insert({ workspace_id: workspaceId, name })
      .select()
      .single()
    if (error) throw error
    return data.id
  }

  return {
    app,
    context,
    client,
    service,
    user,
    workspace,
    people,
    company,
    close: () => engine.close(),
  }
}

export type TestBackend = Awaited<ReturnType<typeof openTestBackend>>
export type TestPeople = Awaited<ReturnType<TestBackend['people']>>['people']
