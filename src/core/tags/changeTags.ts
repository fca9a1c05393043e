import type { TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inSteps } from '#core/data/inParts.ts'
import { write } from '#core/data/write.ts'
import { sum } from '#lib/number.ts'

type TagChange = { add: string } | { remove: string }

/** How many of the records somebody may change. */
export async function tagAll(
  table: TableName,
  ids: readonly string[],
  change: TagChange,
): Promise<number> {
  const [p_add, p_remove] = 'add' in change ? [change.add] : [undefined, change.remove]
  const counts = await inSteps(ids, 500, (p_ids) =>
    callDatabase('change_tags', { p_table: table, p_ids, p_add, p_remove }),
  )
  return sum(counts)
}

/** Adds a tag to records with a column `tags`, or takes it away, whatever colleagues do to the others meanwhile. */
export const changeTags = (table: TableName, ids: string[], change: TagChange) =>
  write({
    run: async () => {
      const count = await tagAll(table, ids, change)
      if (count < ids.length) throw new Error('You may not change all of these.')
    },
    changes: [table],
    failure: 'Failed to change the tags',
  })
