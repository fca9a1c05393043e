/*
 * Ties the glossary table to the shared record helpers, scoped by workspace and sorted by source
 * term, with a message for each change.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type GlossaryTerm = Row<'versalo_glossary_terms'>

export const glossary = defineRecords({
  table: 'versalo_glossary_terms',
  key: 'versalo-glossary',
  scope: 'workspace_id',
  order: [['source_term', 'asc']],
  messages: { added: 'Term added', updated: 'Term saved', removed: 'Term deleted' },
})
