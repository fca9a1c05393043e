import { sign } from 'hono/jwt'
import type { openTestBackend } from './backend.ts'

type TestBackend = Awaited<ReturnType<typeof openTestBackend>>

/** A workspace with its owner, a viewer, and a stranger who belongs to another one. */
export async function populate({ context, client }: TestBackend) {
  const person = async (name: string) => {
    const { rows } = await context.engine.asOwner((db) =>
      db.query<{ id: string }>('insert into auth.users (email) values ($1) returning id', [
        `${name}-${crypto.randomUUID()}@example.com`,
      ]),
    )
    const id = rows[0]!.id
    const claims = { sub: id, role: 'authenticated', exp: Math.floor(Date.now() / 1000) + 3600 }
    const token = await sign(claims, context.secret, 'HS256')
    return { id, token, client: client(token) }
  }
  const [owner, viewer, stranger] = await Promise.all(['owner', 'viewer', 'stranger'].map(person))
  const workspaceOf = async (userId: string) => {
    const { rows } = await context.engine.asOwner((db) =>
      db.query<{ id: string }>(
        "insert into public.workspaces (name, created_by) values ('Acme', $1) returning id",
        [userId],
      ),
    )
    return rows[0]!.id
  }
  const workspaceId = await workspaceOf(owner!.id)
  await workspaceOf(stranger!.id)
  await context.engine.asOwner((db) =>
    db.query('insert into public.workspace_members (workspace_id, user_id) values ($1, $2)', [
      workspaceId,
      viewer!.id,
    ]),
  )
  return { workspaceId, owner: owner!, viewer: viewer!, stranger: stranger! }
}
