import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { runAutomation } from '../_shared/marketing/runAutomation.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  automation_id: z.uuid(),
  action: z.enum(['enroll_audience', 'process']),
  audience_id: z.uuid().optional(),
})

/** Lets an audience into an automation, or takes on whoever is due there, without waiting for the backend's own turn. */
export default async function execute(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { automation_id, action, audience_id } = await readBody(request, body)
  if (action === 'enroll_audience') {
    if (!audience_id) throw new Refusal(400, 'invalid_request', 'Name the audience.')
    const { data: enrolled, error } = await person.db.rpc('heraldo_enroll_audience', {
      p_automation_id: automation_id,
      p_audience_id: audience_id,
    })
    if (error) throw databaseRefusal(error)
    return reply({ enrolled })
  }
  const automation = dataOf(
    await person.db
      .from('heraldo_automations')
      .select('workspace_id')
      .eq('id', automation_id)
      .maybeSingle(),
  )
  if (!automation) throw new Refusal(404, 'not_found', 'This automation no longer exists.')
  await requireWorkspaceRole(person, automation.workspace_id, 'editor')
  const { processed, completed } = await runAutomation(host, automation_id, 20_000)
  dataOf(await asService(host).rpc('heraldo_plan_automation', { p_automation_id: automation_id }))
  return reply({ processed, completed })
}
