/*
 * Declares a workspace's placement tests as records, newest first and at most 1000, with the row
 * type taken from the same table.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type PlacementRow = Row<'heraldo_placement_tests'>

export const placementTests = defineRecords({
  table: 'heraldo_placement_tests',
  key: 'heraldo-placement',
  scope: 'workspace_id',
  order: [['tested_at', 'desc']],
  atMost: 1000,
  messages: { added: 'Test noted', updated: 'Test saved', removed: 'Test deleted' },
})
