import { z } from 'zod'
import { brandOf } from '../_shared/brands/brandService.ts'
import { publicDomain } from '../_shared/brands/publicDomain.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  domain: publicDomain,
  workspace_id: z.guid(),
  force_refresh: z.boolean().default(false),
})

/** What a company looks like, by its web domain. */
export default async function fetchBrand(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { domain, workspace_id, force_refresh } = await readBody(request, body)
  await requireWorkspaceRole(person, workspace_id, 'editor')
  return reply(await brandOf(host, person, workspace_id, domain, force_refresh))
}
