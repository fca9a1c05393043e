import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type ContractClause = Row<'pactora_clauses'>

/** The clauses of the library; those of single contracts belong to these. */
export const clauses = defineRecords({
  table: 'pactora_clauses',
  key: 'pactora-library-clauses',
  scope: 'workspace_id',
  where: { is_library: true },
  order: [
    ['clause_type', 'asc'],
    ['title', 'asc'],
  ],
  messages: {
    added: 'Clause created',
    updated: 'Clause updated',
    removed: 'Clause deleted',
    notAdded: 'Failed to create clause',
    refused: 'Failed to update clause',
    notRemoved: 'Failed to delete clause',
  },
})
