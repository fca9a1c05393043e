import type { TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'

/** Adds a tag to records with a column `tags`, or takes it away, whatever colleagues do to the others meanwhile. */
export const changeTags = (
  table: TableName,
  ids: string[],
  change: { add: string } | { remove: string },
) =>
  write({
    run: async () => {
      const [p_add, p_remove] = 'add' in change ? [change.add] : [undefined, change.remove]
      const count = await callDatabase('change_tags', {
        p_table: table,
        p_ids: ids,
        p_add,
        p_remove,
      })
      if (count < ids.length) throw new Error('You may not change all of these.')
    },
    changes: [table],
    failure: 'Failed to change the tags',
  })
