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
      const count = await callDatabase('change_tags', { p_table: table, p_ids: ids, p_add, p_remove })
      if (count < ids.length) throw new Error('You may not change all of these.')
    },
    changes: [table],
    failure: 'Failed to change the tags',
  })

/** Gives a tag another name on all records of a workspace, or takes it from them with null. */
export const renameTagOf = (
  table: TableName,
  workspaceId: string,
  name: string,
  newName: string | null,
) =>
  write({
    run: () =>
      callDatabase('rename_tag', {
        p_table: table,
        p_workspace_id: workspaceId,
        p_name: name,
        p_new_name: newName ?? '',
      }),
    changes: [table],
    success: newName === null ? 'Tag removed' : 'Tag renamed',
    failure: newName === null ? 'Failed to remove tag' : 'Failed to rename tag',
  })
