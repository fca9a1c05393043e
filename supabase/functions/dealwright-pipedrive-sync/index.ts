/*
 * Manages a workspace's link to Pipedrive, with the admin role checked before any of its four
 * actions touches data. `connect` tries the token and stores it, `start` asks the database to
 * begin the import, and `status` reads how far it has come. The import itself doesn't run here:
 * its progress is read from the row in `dealwright_pipedrive`.
 */
import { z } from 'zod'
import { readText } from '#lib/read.ts'
import { actionOf } from '../_shared/actionOf.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { openPipedrive } from '../_shared/pipedrive/api.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

/**
 * `token` and `options` are optional because one schema serves three actions; `connect` checks for
 * its token itself.
 */
export const body = z.object({
  workspaceId: z.guid(),
  token: z.string().trim().min(1).max(500).optional(),
  options: z.object({ contacts: z.boolean(), activities: z.boolean() }).optional(),
})

/** The import of a company's pipeline from Pipedrive, for admins: connect it, begin, and see how far it is. */
export default async function pipedriveSync(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const action = actionOf(request, ['status', 'connect', 'start', 'disconnect'])
  if (action === 'status') {
    // Status takes the workspace from the address, not from a body. A missing parameter is null,
    // which fails the check like a malformed id.
    const id = z.guid().safeParse(new URL(request.url).searchParams.get('workspace_id'))
    if (!id.success) throw new Refusal(400, 'invalid_request', 'Name the workspace.')
    await requireWorkspaceRole(person, id.data, 'admin')
    const found = dataOf(
      await person.db
        .from('dealwright_pipedrive')
        .select('company, step, sync_stats, error, started_at, finished_at')
        .eq('workspace_id', id.data)
        .maybeSingle(),
    )
    // Without a row `found` is null, and spreading null adds nothing, so the reply is just
    // `connected: false`.
    return reply({ connected: found !== null, ...found })
  }
  const { workspaceId, token, options } = await readBody(request, body)
  await requireWorkspaceRole(person, workspaceId, 'admin')
  const db = asService(host)

  if (action === 'connect') {
    if (!token) throw new Refusal(400, 'invalid_request', 'Enter the API token.')
    // The token is used before it is stored, and the answer also gives the company's name. Without
    // a readable name, "Pipedrive" stands in.
    const account = await openPipedrive(host, token).one('users/me')
    const company = readText(account.company_name, '') || 'Pipedrive'
    dataOf(
      await db.rpc('dealwright_connect_pipedrive', {
        p_workspace_id: workspaceId,
        p_token: token,
        p_company: company,
      }),
    )
    return reply({ company })
  }
  if (action === 'start') {
    // Called through the person's own client, unlike `connect`, which uses the service client.
    const { error } = await person.db.rpc('dealwright_start_pipedrive', {
      p_workspace_id: workspaceId,
      p_options: options ?? {},
    })
    if (error) throw databaseRefusal(error)
    return reply({ started: true })
  }
  // What came over stays, and is known by its ids there if it is connected again.
  dataOf(await db.from('dealwright_pipedrive').delete().eq('workspace_id', workspaceId))
  // The connection is listed in a second table, whose row has to go as well. Deleting no rows is
  // no error, so disconnecting can be repeated.
  dataOf(
    await db
      .from('dealwright_integration_connections')
      .delete()
      .match({ workspace_id: workspaceId, provider: 'pipedrive' }),
  )
  return reply({ disconnected: true })
}
