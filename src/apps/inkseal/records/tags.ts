import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** How a tag looks. Agreements carry the names of their tags, also of those that have no look yet. */
export const tagRecords = defineRecords({
  table: 'inkseal_tags',
  key: 'inkseal-tags',
  scope: 'workspace_id',
  order: [['name', 'asc']],
})

/** Gives a tag another name on every agreement, or takes it from all of them with null. */
export const renameTag = (workspaceId: string, name: string, newName: string | null) =>
  write({
    run: () =>
      callDatabase('inkseal_rename_tag', {
        p_workspace_id: workspaceId,
        p_name: name,
        p_new_name: newName ?? '',
      }),
    changes: ['inkseal_tags', 'inkseal_documents'],
    success: newName === null ? 'Tag removed' : 'Tag renamed',
    failure: newName === null ? 'Failed to remove tag' : 'Failed to rename tag',
  })
