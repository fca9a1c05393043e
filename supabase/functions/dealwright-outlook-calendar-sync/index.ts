/*
 * Hands a person's calendar work to `syncCalendar` or `resolveConflicts`, as the action says. Both
 * get the same owner, made of the signed-in user and the workspace in the body.
 */
import { z } from 'zod'
import { actionOf } from '../_shared/actionOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { resolveConflicts, syncCalendar } from '../_shared/outlook/syncCalendar.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const resolution = z.object({
  dealwright_activity_id: z.guid(),
  winner: z.enum(['outlook', 'dealwright']),
  outlook_data: z.unknown().optional(),
})
export const body = z.object({
  workspaceId: z.guid(),
  resolutions: z.array(resolution).max(500).optional(),
})

/** Keeps somebody's meetings in step with their calendar. */
export default async function outlookCalendar(request: Request, host: FunctionHost) {
  const { user } = await caller(request, host)
  const action = actionOf(request, ['sync', 'resolve'])
  // A "resolve" without resolutions passes on an empty list instead of being refused.
  const { workspaceId, resolutions = [] } = await readBody(request, body)
  const owner = { userId: user.id, workspaceId }
  // Whatever isn't "sync" goes to `resolveConflicts`, so a further action in the list above needs
  // its own branch here.
  return action === 'sync'
    ? reply(await syncCalendar(host, owner))
    : reply(await resolveConflicts(host, owner, resolutions))
}
