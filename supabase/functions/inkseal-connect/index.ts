/*
 * Saves a workspace's connection to an outside service at a given URL. The caller is identified,
 * the body parsed and the admin role required before anything is sent; then a test message goes to
 * that URL, and the row is written last.
 */
import { z } from 'zod'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'
import { tellIntegration } from '../_shared/signing/tellIntegration.ts'

export const body = z.object({
  workspace_id: z.guid(),
  integration_key: z.string().max(100),
  url: z.url().max(2000),
})

/** Connects an outside service: only once it has taken a first message. */
export default async function connect(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspace_id, integration_key, url } = await readBody(request, body)
  await requireWorkspaceRole(person, workspace_id, 'admin')
  // Awaited before the upsert, so if this throws, no row is written or changed.
  await tellIntegration(host, integration_key, url, 'Agreements will be announced here.', {
    event: 'test',
  })
  const now = new Date().toISOString()
  // Connecting the same workspace and key again overwrites the row, URL and times included, and
  // adds no second one.
  dataOf(
    await person.db.from('inkseal_integrations').upsert(
      {
        workspace_id,
        integration_key,
        config: { url },
        is_connected: true,
        connected_at: now,
        connected_by: person.user.id,
        last_sync_at: now,
      },
      { onConflict: 'workspace_id,integration_key' },
    ),
  )
  return reply({ success: true })
}
