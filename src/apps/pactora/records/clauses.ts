/*
 * Describes how the library's clauses are read and changed within a workspace, by type and then
 * title, and stores risk levels for chosen clauses as one batch. The batch writes to the table by
 * id alone, so the library filter doesn't hold for it.
 */
import { changeMany } from '#core/data/changeMany.ts'
import { type Row, supabase } from '#core/data/client.ts'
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

/** Keeps what an analysis found of each. */
export const rateClauses = (
  chosen: readonly ContractClause[],
  riskOf: (id: string) => string | undefined,
) =>
  changeMany({
    items: chosen,
    noun: 'clause',
    done: 'analyzed',
    nameOf: ({ title }) => title,
    // Where riskOf has no answer for an id, the level is undefined and drops out of the JSON that
    // is sent.
    ask: ([id = '']) =>
      supabase
        .from('pactora_clauses')
        .update({ risk_level: riskOf(id) })
        .eq('id', id)
        .select('id'),
    atOnce: 1,
    changes: ['pactora_clauses'],
  })
