/*
 * Stores a person's sync settings and interval for one workspace, and plans the sync anew when an
 * interval is sent. The row in `dealwright_outlook` must exist already: it is updated here, not
 * created.
 */
import { z } from 'zod'
import type { Json } from '#lib/database.generated.ts'
import { actionOf } from '../_shared/actionOf.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { planSync } from '../_shared/outlook/autoSync.ts'
import { ownRows } from '../_shared/outlook/connection.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  workspaceId: z.guid(),
  settings: z.record(z.string().max(100), z.json()).optional(),
  auto_sync_interval: z.enum(['manual', 'hourly', 'daily']).optional(),
})

/** What somebody wants to happen by itself, and who wins where both sides changed. */
export default async function outlookAutoSync(request: Request, host: FunctionHost) {
  const { user } = await caller(request, host)
  actionOf(request, ['settings'])
  const { workspaceId, settings, auto_sync_interval } = await readBody(request, body)
  const owner = { userId: user.id, workspaceId }
  // A field that was not sent keeps its stored value. An empty `settings` object counts as sent,
  // and what is sent replaces the stored settings whole instead of being merged into them.
  const link = dataOf(
    await asService(host)
      .from('dealwright_outlook')
      .update({
        ...(settings && { settings: settings as Json }),
        ...(auto_sync_interval && { auto_sync_interval }),
      })
      .match(ownRows(owner))
      .select('settings, auto_sync_interval')
      .maybeSingle(),
  )
  if (!link) throw new Refusal(422, 'not_connected', 'Outlook isn’t connected yet.')
  // Comes after the check for a row, so nothing is planned without a connection. "manual" is
  // passed on like the other intervals.
  if (auto_sync_interval) await planSync(host, owner, auto_sync_interval)
  return reply(link)
}
