import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { removeStored } from './removeStored.ts'

/** How many files the database names at a time. */
const most = 500

/**
 * Removes files whose workspace is gone: those of one area or of one workspace, some at a time. Says how many, and
 * whether there are more.
 */
export async function removeOrphans(
  host: FunctionHost,
  which: { p_area: string } | { p_workspace_id: string },
): Promise<{ removed: number; hasMore: boolean }> {
  const db = asService(host)
  const orphans = dataOf(await db.rpc('orphaned_files', which))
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
  return { removed: orphans.length, hasMore: orphans.length === most }
}
