import { z } from 'zod'
import { removeOrphans } from '../_shared/files/removeOrphans.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { superAdmin } from '../_shared/rights/superAdmin.ts'

export const body = z.object({ area: z.string().min(1).max(200) })

/**
 * Removes files whose workspace is gone. Others may be named by a text somewhere, which nobody can know. Some at a
 * time: `hasMore` asks for the next call.
 */
export default async function wardelCleanFiles(request: Request, host: FunctionHost) {
  await superAdmin(request, host)
  const { area } = await readBody(request, body)
  return reply(await removeOrphans(host, { p_area: area }))
}
