import { defineRecords } from '#core/data/records.ts'

/** Passages that a workspace keeps for its documents. */
export const libraryRecords = defineRecords({
  table: 'scrivana_library',
  key: 'scrivana-library',
  scope: 'workspace_id',
  order: [['title', 'asc']],
  messages: { added: 'Saved to the library', removed: 'Removed from the library' },
})
