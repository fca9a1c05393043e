/*
 * Describes a workspace's contracts, newest first; saving or deleting one also counts as a change
 * to the texts and the history.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type Contract = Row<'pactora_contracts'>

export const contracts = defineRecords({
  table: 'pactora_contracts',
  key: 'pactora-contracts',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { updated: 'Contract saved', removed: 'Contract deleted' },
  alsoChanges: ['scrivana_documents', 'history'],
})
