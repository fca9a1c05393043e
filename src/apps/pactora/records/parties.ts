/*
 * Sets up the parties of a contract as records scoped by contract, listed by sequence and, where
 * that is equal, by the time of creation.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type ContractParty = Row<'pactora_parties'>

export const parties = defineRecords({
  table: 'pactora_parties',
  key: 'pactora-parties',
  scope: 'contract_id',
  order: [
    ['sequence', 'asc'],
    ['created_at', 'asc'],
  ],
  messages: { added: 'Party added', updated: 'Party saved', removed: 'Party removed' },
  alsoChanges: ['pactora_contracts', 'scrivana_recipients', 'scrivana_documents'],
})
