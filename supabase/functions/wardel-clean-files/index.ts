import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { removeStored } from '../_shared/files/removeStored.ts'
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
  const db = asService(host)
  const orphans = dataOf(await db.rpc('orphaned_files', { p_area: area }))
  const byBucket = Map.groupBy(orphans, ({ bucket }) => bucket)
  for (const [bucket, files] of byBucket) {
    const paths = files.map(({ path }) => path)
    if (bucket.startsWith('orvane-')) {
      await removeStored(host, paths)
    } else {
      const { error } = await db.storage.from(bucket).remove(paths)
      if (error) throw error
    }
  }
  return reply({ removed: orphans.length, hasMore: orphans.length === 500 })
}
