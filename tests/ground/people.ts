import type { openTestBackend } from './backend.ts'

type TestBackend = Awaited<ReturnType<typeof openTestBackend>>

/** A workspace with its owner and a viewer, and a stranger who belongs to another one. */
export async function populate({ context, client }: Pick<TestBackend, 'context' | 'client'>) {
  const signUp = async (name: string) => {
    const own = client()
    const email = `${name}-${crypto.randomUUID()}@example.com`
    const { data, error } = await own.auth.signUp({ email, password: 'correct horse' })
    if (error) throw error
    return { id: data.user!.id, session: data.session!, client: own }
  }
  const found = async (userId: string) => {
    const { rows } = await context.engine.asOwner((db) =>
      db.query<{ id: string }>(
        "insert into public.workspaces (name, created_by) values ('Acme', $1) returning id",
        [userId],
      ),
    )
    return rows[0]!.id
  }
  const owner = await signUp('owner')
  const viewer = await signUp('viewer')
  const stranger = await signUp('stranger')
  const workspaceId = await found(owner.id)
  await found(stranger.id)
  await context.engine.asOwner((db) =>
    db.query('insert into public.workspace_members (workspace_id, user_id) values ($1, $2)', [
      workspaceId,
      viewer.id,
    ]),
  )
  return { workspaceId, owner, viewer, stranger }
}
