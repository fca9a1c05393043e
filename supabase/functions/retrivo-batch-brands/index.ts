import { z } from 'zod'
import { brandOf } from '../_shared/brands/brandService.ts'
import { publicDomain } from '../_shared/brands/publicDomain.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  domains: z.array(publicDomain).min(1).max(10),
  workspace_id: z.guid(),
  force_refresh: z.boolean().default(false),
})

type Result = { domain: string; status: 'fetched' | 'cached' | 'error'; error?: string }

/** What several companies look like; one that can't be had doesn't keep the others. */
export default async function fetchBrands(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { domains, workspace_id, force_refresh } = await readBody(request, body)
  await requireWorkspaceRole(person, workspace_id, 'editor')
  const results = await Promise.all(
    domains.map(async (domain): Promise<Result> => {
      try {
        const { cached } = await brandOf(host, person, workspace_id, domain, force_refresh)
        return { domain, status: cached ? 'cached' : 'fetched' }
      } catch (error) {
        // Without a key none of them can be had.
        if (!(error instanceof Refusal) || error.code === 'not_set_up') throw error
        return { domain, status: 'error', error: error.message }
      }
    }),
  )
  return reply({ results })
}
