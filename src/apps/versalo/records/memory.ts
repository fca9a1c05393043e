/*
 * Describes a workspace's translation memory as records, the most used entries first, with
 * messages for adding and removing.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type MemoryEntry = Row<'versalo_translation_memory'>

export const memory = defineRecords({
  table: 'versalo_translation_memory',
  key: 'versalo-memory',
  scope: 'workspace_id',
  order: [['usage_count', 'desc']],
  messages: { added: 'TM entry added', removed: 'Entry deleted' },
})
